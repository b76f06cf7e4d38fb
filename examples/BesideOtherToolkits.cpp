// A host's file may begin with the headers of a toolkit that defines these words. Ours must compile
// all the same, and all together.

#define slots
#define signals public
#define emit
#define foreach(variable, container) for (variable : container)
#define forever for (;;)

#include "core/corpus/IllustratorCorpus.h"
#include "core/document/recovery/RecoveryStore.h"
#include "core/export/glb/GLBExporter.h"
#include "core/export/html/HTMLExporter.h"
#include "core/export/pdf/PDFExporter.h"
#include "core/export/png/PNGExporter.h"
#include "core/export/svg/SVGExporter.h"
#include "core/import/IllustratorImportService.h"
#include "core/render/ArtworkOutline.h"
#include "core/render/CanvasArtworkPreview.h"
#include "core/render/CanvasSurface.h"
#include "core/session/DocumentSession.h"
#include "core/session/palette/PaletteEditingSession.h"
#include "core/snapping/AlignmentIndex.h"
#include "core/worker/IsolatedWorker.h"
#include "inspection/InspectionService.h"
#include "platform/base/IDTable.h"
#include "platform/draw/BitmapContext.h"
#include "platform/files/Files.h"
#include "platform/session/StoredPreferences.h"
