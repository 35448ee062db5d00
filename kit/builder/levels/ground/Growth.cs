/*
 * Turns content rules into placed pieces and hands them to the sectors. The public Add checks a
 * rule and makes a piece without a place, which Scatter copies over a grid on the ground or LineUp
 * copies along a road. Both end in the private Add, except for grass, which goes straight to the
 * sectors. Chance comes from a hash of grid square and rule number, and the sectors are filled in
 * a fixed order after the parallel work, so results repeat.
 */
using System.Numerics;
using Engine;
using Engine.Maths;

namespace Builder;

/// <summary>
/// Rules for the foliage of a ground, for what lies about on it, and for what stands along its roads. The same rules put everything in the same
/// places.
/// </summary>
sealed class Growth(Ground ground, GroundPoints points, SectorGrid sectors) {
    const int Block = 32;                               // metres

    internal static readonly string[] Names = [
        "mesh", "close", "stem", "materials", "apart", "on", "slope", "height", "size", "share", "clumps", "solid", "quality", "grass",
        "road", "beside", "sides", "from", "to", "turn", "layer", "gates"
    ];

    /// <summary>
    /// One more than the whole blocks, so that the rest at the far side has one too: 1000 metres
    /// give 31 + 1 = 32 blocks a side.
    /// </summary>
    readonly int blocks = (int)(ground.Size / Block) + 1;
    /// <summary>
    /// Worked out by the first rule that scatters with "beside" and kept for later ones; the index
    /// is z * blocks + x.
    /// </summary>
    float[]? toRoad;                                    // from the middle of each block

    /// <summary>
    /// The number seeds the chances of a scattered rule: two rules with the same number would draw
    /// the same values in the same squares.
    /// </summary>
    public void Add(ContentNode rule, int number) {
        rule.Allow(Names);
        var mesh = Ground.Needed(rule, "mesh");
        // Scatter divides by this and LineUp steps by it, so neither checks it again. The negated
        // test refuses NaN too.
        if (!(Ground.Needed(rule, "apart").Number > 0.5f)) throw rule.Get("apart")!.Fault("expected more than half a metre");
        var piece = new ScenePiece(mesh, Ground.Needed(rule, "materials").List, default, Quaternion.Identity, Vector3.One, rule.Get("quality")?.Int ?? 0);
        // With both "on" and "road" in a rule, "on" wins.
        if (rule.Get("on") != null) Scatter(rule, piece, number);
        else if (rule.Get("road") != null) LineUp(rule, piece);
        else throw rule.Fault("expected \"on\" with kinds of ground, or \"road\"");
    }

    // One try in each square of a grid, somewhere in there.
    void Scatter(ContentNode rule, ScenePiece piece, int number) {
        float apart = rule.Get("apart")!.Number, share = rule.Get("share")?.Number ?? 1;
        float steepest = rule.Get("slope")?.Number ?? 35, clumps = rule.Get("clumps")?.Number ?? 0;
        var (height, size) = (rule.Get("height")?.Numbers(2) ?? [1.5f, 10000], rule.Get("size")?.Numbers(2) ?? [0.8f, 1.2f]);
        var kinds = rule.Get("on")!.List.ConvertAll(static k =>
            Ground.Kinds.Contains(k.Text) ? k.Text : throw k.Fault($"expected one of {string.Join(", ", Ground.Kinds)}"));
        bool isGrass = rule.Get("grass")?.Bool ?? false;
        // The Y of a normal is the cosine of the slope, so the steepest slope becomes a least Y:
        // 35 degrees give about 0.82.
        float fromRoad = rule.Get("beside")?.Number ?? float.MaxValue, upright = MathF.Cos(steepest * MathF.PI / 180);
        if (fromRoad < float.MaxValue)
            toRoad ??= [.. ParallelEnumerable.Range(0, blocks * blocks).AsOrdered().Select(b =>
                ground.ToRoad(ground.Corner + new Vector2(b % blocks + 0.5f, b / blocks + 0.5f) * Block))];
        int side = (int)(ground.Size / apart);
        var found = new List<ScenePiece>[side];
        Parallel.For(0, side, z => {
            found[z] = [];
            for (int x = 0; x < side; x++) {
                // Hash stays below 1, so a share of 1 keeps every square and a share of 0 none.
                if (Chance(0) >= share) continue;
                // A rough test by block spares most of the exact ones below. From the middle of a
                // block to its corner are about 22.6 metres, and the margin is 25.6.
                if (fromRoad < float.MaxValue && toRoad![(int)(z * apart / Block) * blocks + (int)(x * apart / Block)] > fromRoad + Block * 0.8f) continue;
                // Between 0.1 and 0.9 of the square, so pieces of neighbouring squares keep at
                // least a fifth of "apart" between them.
                var place = ground.Corner + new Vector2(x + 0.1f + Chance(1) * 0.8f, z + 0.1f + Chance(2) * 0.8f) * apart;
                // "clumps" is the length of the waves in metres. Where the noise is below 0
                // nothing grows, and from 0.5 up this test drops nothing.
                if (clumps > 0 && Noise.At(place.X, place.Y, clumps, number + 40) < Chance(3) * 0.5f) continue;
                float there = 0;
                foreach (string kind in kinds) there += points.Cover(place, kind);
                // The limit lies between 0.3 and 0.9, which frays the borders: with a cover of 0.6
                // about half of the tries pass, below 0.3 none.
                if (there < 0.3f + Chance(4) * 0.6f) continue;
                var at = points.At(place);
                if (at.Y < height[0] || at.Y > height[1] || !ground.IsOpen(place, isGrass)) continue;
                if (fromRoad < float.MaxValue && ground.ToRoad(place) > fromRoad) continue;
                var normal = points.Normal(place);
                if (normal.Y < upright) continue;
                // The product of two chances is 0.25 on average, so small ones are more common:
                // sizes from 0.8 to 1.2 average 0.9.
                float grown = size[0] + (size[1] - size[0]) * Chance(5) * Chance(6);
                var rotation = Quaternion.Euler(0, Chance(7) * 360, 0);
                if (isGrass) rotation = Leaning(normal) * rotation;
                else at.Y -= 0.15f * grown * (1 + 3 * (1 - normal.Y));          // on a slope the lower side still reaches the ground
                found[z].Add(piece with { Position = at, Rotation = rotation, Scale = new(grown) });

                // Each use needs its own number below 16, or it would repeat the draws of another
                // use or of the next rule.
                float Chance(int use) => Noise.Hash(x, z, number * 16 + use);
            }
        });
        // One after the other and row by row, so the order does not hang on which thread was done
        // first.
        foreach (var one in found.SelectMany(static f => f)) if (isGrass) sectors.AddGrass(one); else Add(rule, one);
    }

    // What is flat lies on a slope as the ground does.
    static Quaternion Leaning(Vector3 normal) => Quaternion.Normalize(new(normal.Z, 0, -normal.X, 1 + normal.Y));

    // Its length lies along the road, and it leans with the way up or down.
    void LineUp(ContentNode rule, ScenePiece piece) {
        string name = rule.Get("road")!.Text;
        var road = ground.Road(name) ?? throw rule.Get("road")!.Fault($"there is no road \"{name}\"; there are {string.Join(", ", ground.RoadNames)}");
        float apart = rule.Get("apart")!.Number, beside = rule.Get("beside")?.Number ?? 1, turn = rule.Get("turn")?.Number ?? 0;
        float from = rule.Get("from")?.Number ?? 0, to = Math.Min(rule.Get("to")?.Number ?? float.MaxValue, road.Line.Length);
        string sides = rule.Get("sides")?.Text ?? "left";
        if (sides is not ("left" or "right" or "both" or "turns")) throw rule.Get("sides")!.Fault("expected left, right, both, or turns");
        // Every so many pieces one is left out: gates of 20 metres with pieces 3 apart give 6, so
        // the sixth, the twelfth and so on. At least 2, since 1 would leave out all.
        int count = 0, gate = rule.Get("gates") is { } gates ? Math.Max(2, (int)(gates.Number / apart)) : int.MaxValue;
        // Only pieces that fit whole are set: 10 metres of road with pieces 3 apart start at 0, 3
        // and 6. The count also goes on over places left empty, which keeps gates and turns in
        // step.
        for (float along = from; along + apart <= to; along += apart, count++)
            foreach (int side in (ReadOnlySpan<int>)[1, -1]) {
                // Left is side 1, right is -1. With "turns" even counts stand left and odd ones
                // right.
                bool isOtherSide = sides switch { "left" => side < 0, "right" => side > 0, "turns" => side > 0 != (count % 2 == 0), _ => false };
                if (isOtherSide || count % gate == gate - 1) continue;
                Vector3 start = Beside(along, side), end = Beside(along + apart, side), way = end - start;
                if (!ground.IsOpen(new(start.X, start.Z))) continue;
                bool leans = turn == 0;
                float pitch = leans ? -MathF.Atan2(way.Y, new Vector2(way.X, way.Z).Length()) * 180 / MathF.PI : 0;
                // A way along X gives 90 degrees. The right side is turned half round, so both
                // sides show the road the same face.
                float heading = MathF.Atan2(way.X, way.Z) * 180 / MathF.PI + (side > 0 ? turn : turn + 180);
                var rotation = Quaternion.Euler(pitch, heading, 0);
                Add(rule, piece with { Position = leans && side < 0 ? end : start, Rotation = rotation });
            }

        // Measured from the road's edge: a width of 6 and a "beside" of 1 give 4 metres from its
        // middle. The height is that of the ground there, not of the road.
        Vector3 Beside(float along, int side) {
            var (place, way) = road.Line.At(along);
            return points.At(place + new Vector2(-way.Y, way.X) * side * (road.Width / 2 + beside));
        }
    }

    // What can only be seen close by comes on top.
    void Add(ContentNode rule, ScenePiece piece) {
        // Any number makes it solid, even 0, and is passed on; otherwise it must be true.
        if (rule.Get("solid") is { } solid && (solid.IsNumber || solid.Bool)) {
            piece = piece with { IsSolid = true };
            sectors.AddSolid(piece, solid.IsNumber ? solid.Number : 0);
        }
        sectors.Add(piece, rule.Get("layer") is { } layer ? SectorGrid.LayerOf(layer) : null, rule.Get("stem")?.Number ?? 0);
        if (rule.Get("close") is { } close) sectors.Add(piece with { Mesh = close }, Array.IndexOf(SectorGrid.Layers, "near"));
    }
}
