#pragma once

#include <array>
#include <optional>
#include <utility>
#include <vector>

#include "platform/path/region/BoxPairs.h"
#include "platform/path/region/SharedArcs.h"

namespace zerafin::region {

// A part of an arc between two vertices that rises or falls, and runs left or right, throughout.
struct Piece {
    int arc;
    int start, end;   // vertices
    double from, to;  // parameters of the arc's segment
    double flatness;  // the curve keeps this near to its chord
};

// Cuts arcs where they cross, so that afterwards pieces meet in vertices only, or are so flat that
// their chords can stand for them.
class CurvePieces {
  public:
    CurvePieces(const std::vector<Arc>&, VertexGrid&, const Frame&, PathBudget&);

    const std::vector<Piece>& pieces() const { return all; }
    // Whether chords may stand for two pieces, as far as they concern each other.
    bool areFlat(const Piece&, const Piece&) const;
    // Cuts pairs of pieces further whose chords meet although the curves may not.
    void refine(const std::vector<std::pair<int, int>>& pairs);

  private:
    struct Shape : Piece {
        Segment segment;
        Box box;
        double chordLength;
        double bandLow, bandHigh;  // the curve keeps between these distances to the chord's left

        // Whether the other one stays outside the band, or beyond one of its ends.
        bool isApart(const Shape&) const;
        // How far the other one's ends are to the chord's left, when they lie on both sides of the
        // band.
        std::optional<std::pair<double, double>> oppositeEnds(const Shape&) const;
    };
    struct Cut {
        int arc;
        double t;
        int vertex;
    };
    // A cut of one piece, at a parameter of its own.
    struct PieceCut {
        double t;
        int vertex;
    };
    struct Verdict {
        std::optional<PieceCut> first, second;
        bool isFinal = false;  // the parts need no more looking at
    };
    void cutAtExtrema();
    void makePieces();
    void sortCuts();
    Shape shape(int arc, const Segment&, double from, double to, int start, int end) const;
    Shape shape(const Piece&) const;
    void separate(const Shape&, const Shape&, int depth);
    void keep(const Shape&, const std::optional<PieceCut>&);
    void separateParts(const Shape&, const Shape&, const Verdict&, int depth);
    Verdict examine(const Shape&, const Shape&);
    std::optional<Verdict> cutAtCrossing(const Shape&, const Shape&);
    std::optional<PieceCut> halve(const Shape&);
    // Cuts two pieces that run side by side so that their chords keep the curves' order. Returns
    // how many cuts there were, or nothing when the pieces turn away from each other.
    std::optional<int> cutAlongside(const Shape&, const Shape&);
    // A piece's control points after one of its ends, relative to it.
    std::array<Point, 3> seenFrom(int vertex, const Shape&) const;

    const std::vector<Arc>& arcs;
    VertexGrid& vertices;
    double tolerance;
    PathBudget& work;
    std::vector<Cut> cuts;
    std::size_t sortingSize = 100'000;  // of `cuts`, when duplicates are to be taken out
    std::vector<Piece> all;
};

}  // namespace zerafin::region
