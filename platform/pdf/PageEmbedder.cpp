/*
 * Turns pages into form XObjects of the target and carries what their layers need into its
 * catalog. form() gets the page's document from source(), which opens it once more and keeps it
 * for later pages with the same data; copied() then brings objects over by way of copyInto(). A
 * finished form is kept with its source, so the same page asked for twice gives the same form.
 * completeCatalog() walks these sources, so it knows just the documents whose pages were asked for
 * before.
 */
#include "platform/pdf/PageEmbedder.h"

#include <stdexcept>
#include <unordered_set>

#include "platform/pdf/ContentScanner.h"

namespace zerafin {
namespace {

constexpr std::size_t maximumContent = 256 << 20;

// qpdf copies only objects with a number of their own. Others don't get one in their source, which
// may have none left.
QPDFObjectHandle copyInto(QPDF& target, QPDFObjectHandle object) {
    if (object.isDictionaryOfType("/Page")) return QPDFObjectHandle::newNull();
    if (object.isIndirect()) {
        // Of the page tree it has no copy. The question also makes it find parts without a type.
        if (object.isPagesObject()) return QPDFObjectHandle::newNull();
        return target.copyForeignObject(object);
    }
    // Direct containers are rebuilt item by item, because references may sit inside them: [5 0 R
    // 7] becomes a new array with a reference to the copy of object 5 and the number 7.
    if (object.isArray()) {
        QPDFObjectHandle copy = QPDFObjectHandle::newArray();
        for (const auto& item : object.getArrayAsVector()) copy.appendItem(copyInto(target, item));
        return copy;
    }
    if (object.isDictionary()) {
        QPDFObjectHandle copy = QPDFObjectHandle::newDictionary();
        for (const auto& [key, value] : object.getDictAsMap())
            copy.replaceKey(key, copyInto(target, value));
        return copy;
    }
    return object.shallowCopy();
}

}  // namespace

PageEmbedder::Source& PageEmbedder::source(const PDFDocument& document) {
    // The returned reference holds until another source is added, since the vector may then move
    // its elements. form() adds none while it uses one.
    for (Source& source : sources)
        if (source.data.sharesStorage(document.data())) return source;
    auto again = PDFDocument::open(document.data());
    if (!again) throw std::runtime_error("The page's document can't be read.");
    return sources.emplace_back(document.data(), std::move(*again));
}

QPDFObjectHandle PageEmbedder::copied(const PDFObject& object) {
    const QPDFObjectHandle copy = copyInto(target, object.qpdfObject());
    return copy.isIndirect() ? copy : target.makeIndirectObject(copy);
}

QPDFObjectHandle PageEmbedder::form(const PDFPage& original) {
    Source& from = source(original.document());
    for (const auto& [number, form] : from.forms)
        if (number == original.number()) return form;
    const auto page = from.document.page(original.number());
    if (!page) throw std::runtime_error("The page can't be read.");

    QPDFObjectHandle form;
    const PDFObject content = page->dictionary()["Contents"];
    // Pages may share one content stream, and qpdf copies a numbered object just once. Without
    // copyStream() the second page would overwrite the box and resources of the first.
    if (content.isStream()) {
        // As it is stored, so that nothing needs to be decoded.
        form = copied(content).copyStream();
    } else {
        // An array of streams or a missing content ends up here. Asking for one byte more lets
        // exactly 256 MiB pass and makes anything longer throw instead of being cut.
        const Data bytes = ContentStream::ofPage(*page, maximumContent + 1).data();
        if (bytes.size() > maximumContent)
            throw std::runtime_error("The page's content is too long.");
        form = target.newStream(std::string(bytes.view()));
    }

    QPDFObjectHandle dictionary = form.getDict();
    // Just the keys that tell how to decode the stored bytes stay. getKeys() returns a set of its
    // own, so removing keys during the loop is fine.
    for (const std::string& key : dictionary.getKeys())
        if (key != "/Filter" && key != "/DecodeParms" && key != "/Length")
            dictionary.removeKey(key);
    const Rect box = page->cropBox();
    dictionary.replaceKey("/Type", QPDFObjectHandle::newName("/XObject"));
    dictionary.replaceKey("/Subtype", QPDFObjectHandle::newName("/Form"));
    dictionary.replaceKey("/BBox", QPDFObjectHandle::newFromRectangle(
                                       {box.minX(), box.minY(), box.maxX(), box.maxY()}));
    if (const PDFObject resources = page->resources(); resources.isDictionary())
        dictionary.replaceKey("/Resources", copied(resources));
    else
        dictionary.replaceKey("/Resources", QPDFObjectHandle::newDictionary());

    // The group of a page always stands for itself.
    if (const PDFObject own = page->dictionary()["Group"]; own["S"].name() == "Transparency") {
        // /I must be written, because a form's group isn't isolated by default.
        QPDFObjectHandle group = QPDFObjectHandle::newDictionary();
        group.replaceKey("/S", QPDFObjectHandle::newName("/Transparency"));
        group.replaceKey("/I", QPDFObjectHandle::newBool(true));
        for (const char* key : {"CS", "K"})
            if (const PDFObject value = own[std::string_view(key)]; !value.isNull())
                group.replaceKey("/" + std::string(key), copied(value));
        dictionary.replaceKey("/Group", group);
    }

    // Kept only when complete: after an exception above, the next call starts afresh.
    from.forms.emplace_back(original.number(), form);
    return form;
}

void PageEmbedder::completeCatalog() {
    QPDFObjectHandle layers = QPDFObjectHandle::newArray(), hidden = QPDFObjectHandle::newArray();
    for (Source& source : sources) {
        const PDFObject catalog = source.document.catalog();
        const PDFObject content = catalog["OCProperties"], settings = content["D"];
        const auto listed = [&](std::string_view key) {
            const PDFObject list = settings[key];
            std::unordered_set<PDFObject> layers;
            for (std::size_t i = 0; i < list.size(); i++) layers.insert(list[i]);
            return layers;
        };
        // Objects are compared by identity, so a layer in /OFF matches the same object in /OCGs.
        // With a base state of OFF, a layer is hidden unless /ON lists it.
        const auto off = listed("OFF"), on = listed("ON");
        const bool hiddenAtFirst = settings["BaseState"].name() == "OFF";
        for (std::size_t i = 0; i < content["OCGs"].size(); i++) {
            const PDFObject layer = content["OCGs"][i];
            if (!layer.isDictionary()) continue;
            // Since qpdf copies a numbered object once, this is the very layer that the forms'
            // resources refer to.
            const QPDFObjectHandle copy = copied(layer);
            layers.appendItem(copy);
            if (off.contains(layer) || (hiddenAtFirst && !on.contains(layer)))
                hidden.appendItem(copy);
        }
        // The first source with an array of intents wins, and one already in the target stays.
        if (const PDFObject intents = catalog["OutputIntents"];
            intents.isArray() && !target.getRoot().hasKey("/OutputIntents"))
            target.getRoot().replaceKey("/OutputIntents", copied(intents));
    }
    if (layers.getArrayNItems() == 0) return;
    // No /BaseState is written, and its default is ON, so listing the hidden layers is enough.
    QPDFObjectHandle settings = QPDFObjectHandle::newDictionary();
    settings.replaceKey("/OFF", hidden);
    QPDFObjectHandle content = QPDFObjectHandle::newDictionary();
    content.replaceKey("/OCGs", layers);
    content.replaceKey("/D", settings);
    target.getRoot().replaceKey("/OCProperties", content);
}

}  // namespace zerafin
