#pragma once

#include <vector>

#include "platform/path/region/BoxPairs.h"
#include "platform/path/region/SharedArcs.h"

namespace zerafin::region {

// Curves that run this near to each other, measured by the smaller one's size, need no further
// halving: finer makes nearly equal curves slow, coarser costs accuracy.
inline constexpr double relativeFlatness = 0x1p-22;

// A part of an arc that rises or falls, and runs left or right, throughout. Its curve stays in the
// band around its chord.
struct Piece {
    Segment segment;
    int arc;
    double from, to;  // parameters of the arc's segment
    int start, end;   // vertices
    Box box;
    double chordLength;
    double bandLow, bandHigh;  // the band's edges, as distances to the left of the chord
    int firstChild = -1;       // the pieces it was cut into
    int childCount = 0;

    bool isWhole() const { return childCount == 0; }
    double flatness() const { return std::max(-bandLow, bandHigh); }
};

// Cuts arcs where they cross, so that afterwards whole pieces meet in vertices only, or are so flat
// that their chords can stand for them.
class CurvePieces {
  public:
    CurvePieces(const std::vector<Arc>&, VertexGrid&, double tolerance, WorkLimit&);

    const std::vector<Piece>& pieces() const { return all; }
    // Whether chords may stand for two pieces, as far as they concern each other.
    bool areFlat(const Piece&, const Piece&) const;
    // Halves pairs of pieces whose chords meet although the curves may not, and separates them
    // anew.
    void refine(const std::vector<std::pair<int, int>>& pairs);

  private:
    struct Cut {
        int piece;
        double t;
        int vertex;
    };
    // The control points of a piece after a common vertex, seen from there.
    struct Departure {
        bool backwards;  // the vertex is the piece's end
        Point points[3];
    };

    void addArc(int arc);
    Piece makePiece(const Segment&, int arc, double from, double to, int start, int end) const;
    double flatEnough(const Piece&, const Piece&) const;
    void separate(std::vector<std::pair<int, int>> pairs);
    bool examine(int i, int j);  // whether the pair needs another look after the cuts it asked for
    bool cutAtCrossing(int i, int j);
    bool cutAlongTangent(int i, int j, int vertex, bool& cut);
    bool cutAtDistance(int piece, const Departure&, int vertex, Point direction, double distance);
    void halve(int piece);
    std::vector<std::pair<int, int>> partsOf(const std::vector<std::pair<int, int>>&) const;
    void applyCuts();
    Departure departure(const Piece&, int vertex) const;
    bool partAt(int vertex, const Piece&, const Piece&) const;

    const std::vector<Arc>& arcs;
    VertexGrid& vertices;
    double tolerance;
    WorkLimit& work;
    std::vector<double> extents;  // of the arcs
    std::vector<Piece> all;
    std::vector<Cut> cuts;
    int refinements = 0;
    bool trustCones = true;
};

}  // namespace zerafin::region
