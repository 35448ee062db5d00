using System.Numerics;
using Client.Stage;
using Engine;
using Engine.Maths;

namespace Builder;

/// <summary>
/// A ground made by rules: "coast.ground.json" tells the shore, hills, roads and so on; the height and the kind of ground then follow for every
/// place. The same rules always give the same ground. Places are x and z in metres, heights count from the sea.
/// </summary>
sealed class Ground {
    /// <summary>Rises when the same rules give another ground.</summary>
    public const int Version = 1;

    const float FarShore = 900, RoadReach = 45, RiverReach = 260,
        RoadEdge = 6,                                   // how far a road keeps level before a place, and what lies beside it stays as it is
        Shallow = 40, Bend = 70;                                      // how far the edges of hills are bent, each way
    const int Tile = 32;                                // points a side that are worked out together

    internal static readonly string[]
        Names = ["corner", "size", "lowest", "highest", "seed", "shore", "hills", "islands", "places", "roads", "rivers", "fields", "woods", "low", "meshes"],
        HillNames = ["at", "size", "turn", "height", "soft"], AreaNames = ["at", "size", "turn"], LowNames = ["from", "to", "below", "slope"],
        NamesOfPlace = ["at", "radius", "height", "turn", "trodden"], NamesOfWay = ["width", "points"];

    public Vector2 Corner { get; }
    public float Size { get; }
    public float Lowest { get; }
    public float Tall { get; }

    readonly int seed;
    readonly float shoreAway = FarShore;                // where the shore itself is too far to matter
    readonly bool areIslands;                           // without a shore
    readonly GroundLine? shore;
    readonly Hill[] hills;
    readonly GroundPlace[] places;
    readonly GroundWay[] roads = [], rivers = [];
    readonly GroundArea[] fields, woods;
    readonly (Vector2 From, Vector2 To, float Below, float Slope)[] low;

    public Bounds Box => Bounds.Between(new(Corner.X, Lowest, Corner.Y), new(Corner.X + Size, Lowest + Tall, Corner.Y + Size));
    public GroundPlace? Place(string name) => Array.Find(places, p => p.Name == name);
    public IEnumerable<string> PlaceNames => places.Select(static p => p.Name);
    public GroundWay? Road(string name) => Array.Find(roads, r => r.Name == name);
    public IEnumerable<string> RoadNames => roads.Select(static r => r.Name);

    /// <summary>Metres from the nearest road.</summary>
    public float ToRoad(Vector2 place) => roads.Length == 0 ? float.MaxValue : roads.Min(r => r.Line.To(place).Distance - r.Width / 2);

    /// <summary>Whether something may grow there: no place of people, and no other ground. Blades come up to where the earth is trodden.</summary>
    public bool IsOpen(Vector2 place, bool isBlade = false) =>
        !Array.Exists(places, p => Vector2.Distance(p.Centre, place) < (isBlade ? p.Trodden : p.Radius))
            && !Array.Exists(low, l => Vector2.Clamp(place, l.From - Vector2.One, l.To + Vector2.One) == place);

    public Ground(ContentNode rules) {
        rules.Allow(Names);
        (Corner, Size) = (Place(Needed(rules, "corner")), Needed(rules, "size").Number);
        if (!(Size > 0)) throw rules.Get("size")!.Fault("expected a size above 0");
        (Lowest, Tall) = (Needed(rules, "lowest").Number, Needed(rules, "highest").Number - Needed(rules, "lowest").Number);
        if (!(Tall > 0)) throw rules.Get("highest")!.Fault("expected more than \"lowest\"");
        seed = rules.Get("seed")?.Int ?? 0;
        // Islands need no other land, and lie in shallow water then.
        if (rules.Get("shore") == null && rules.Get("islands") != null) (areIslands, shoreAway) = (true, -Shallow);
        else shore = new(Points(Needed(rules, "shore")), 12);
        hills = [
            .. All(rules, "hills", HillNames).Select(static h => new Hill(h, false)),
            .. All(rules, "islands", HillNames).Select(static h => new Hill(h, true))
        ];
        places = [.. (rules.Get("places")?.Members ?? []).Select(static p => {
            p.Value.Allow(NamesOfPlace);
            return new GroundPlace(p.Name, p.Value);
        })];
        fields = [.. All(rules, "fields", AreaNames).Select(static f => new GroundArea(f))];
        woods = [.. All(rules, "woods", AreaNames).Select(static w => new GroundArea(w))];
        low = [.. All(rules, "low", LowNames).Select(static l =>
            (Place(Needed(l, "from")), Place(Needed(l, "to")), Needed(l, "below").Number, l.Get("slope")?.Number ?? 0.6f))];
        foreach (var place in places) if (float.IsNaN(place.Height)) place.Height = Bare(place.Centre, place);
        rivers = [.. All(rules, "rivers", NamesOfWay).Select(static r => new GroundWay("", new(Points(Needed(r, "points")), 12), Needed(r, "width").Number))];
        // Later roads lead over the ground that earlier ones have changed, so that they meet.
        foreach (var (name, road) in rules.Get("roads")?.Members ?? []) {
            road.Allow(NamesOfWay);
            roads = [.. roads, Paved(name, road)];
        }
    }

    // What matters in a circle.
    Ground(Ground whole, Vector2 centre, float radius) {
        (Corner, Size, Lowest, Tall, seed, low, areIslands) = (whole.Corner, whole.Size, whole.Lowest, whole.Tall, whole.seed, whole.low, whole.areIslands);
        shore = whole.shore?.Around(centre, radius, FarShore);
        if (areIslands) shoreAway = -Shallow;
        else if (shore == null && !whole.shore!.To(centre).IsLeft) shoreAway = -FarShore;
        hills = Array.FindAll(whole.hills, h => Vector2.Distance(h.Area.Centre, centre) < h.Area.Reach + Bend * 1.5f + radius);
        fields = Array.FindAll(whole.fields, IsNear);
        woods = Array.FindAll(whole.woods, IsNear);
        places = Array.FindAll(whole.places, p => Vector2.Distance(p.Centre, centre) < p.Radius * 1.7f + radius);
        roads = [.. whole.roads.Select(r => r.Around(centre, radius, RoadReach)).OfType<GroundWay>()];
        rivers = [.. whole.rivers.Select(r => r.Around(centre, radius, RiverReach)).OfType<GroundWay>()];

        bool IsNear(GroundArea area) => Vector2.Distance(area.Centre, centre) < area.Reach * 1.3f + radius;
    }

    // ---- heights ----

    public float Height(Vector2 place) {
        float height = Bare(place), toRoad = float.MaxValue;
        foreach (var road in roads) {
            float away = road.Line.To(place).Distance;
            toRoad = Math.Min(toRoad, away - road.Width / 2);
            height = Paved(height, road, place, away);
        }
        foreach (var river in rivers)
            if (river.Line.To(place) is { Distance: < RiverReach } near) {
                float bank = Math.Max(0, near.Distance - river.Width / 2);
                height = Math.Min(height, near.Value + bank * 0.26f + bank * bank * 0.012f);
            }
        // What stands on the ground as it was found keeps its level place, however deep roads are dug beside it. They cut through its soft edge.
        foreach (var level in places)
            if (level.IsAsFound && level.Share(place) is > 0 and var share)
                height += (level.Height - height) * share
                    * Math.Max(Soft(toRoad / RoadEdge), 1 - Soft((Vector2.Distance(place, level.Centre) - level.Radius) / RoadEdge));
        foreach (var (from, to, below, slope) in low) {
            var outside = Vector2.Max(Vector2.Max(from - place, place - to), default);
            height = Math.Min(height, below + outside.Length() * slope);
        }
        return Math.Clamp(height, Lowest, Lowest + Tall);
    }

    public Vector3 At(Vector2 place) => new(place.X, Height(place), place.Y);

    // Without what people have dug.
    float Bare(Vector2 place, GroundPlace? except = null) {
        var (away, edge) = ShoreAt(place);
        float height;
        if (away < 0) height = -(1 - MathF.Exp(away / 16)) * (2.5f + edge * 0.12f) + away * 0.03f;
        else height = edge * Soft(away / (3 + edge * 0.42f)) + 2.6f * (1 - MathF.Exp(-away / 22)) + 20 * (1 - MathF.Exp(-away / 800));
        // Hills are no ovals, and larger ones have ridges.
        var bent = place + new Vector2(Noise.At(place.X, place.Y, 230, seed + 21), Noise.At(place.X, place.Y, 230, seed + 22)) * Bend * Soft(away / 400);
        float land = 0, island = 0;
        foreach (var hill in hills) {
            float up = hill.Height(hill.IsIsland ? place : bent);
            if (hill.IsIsland) island += up * up * up; else land += up * up * up;
        }
        // Hills melt together, and end where the sea begins.
        land = MathF.Cbrt(land) * Soft(away / 55);
        if (land > 0) {
            float rough = 0.3f - 1.4f * Math.Abs(Noise.At(place.X, place.Y, 330, seed));
            land *= 1 + rough * Math.Min(0.6f, land / 300) + Noise.At(place.X, place.Y, 120, seed + 1) * Math.Min(0.2f, land / 300);
        }
        height += land + MathF.Cbrt(island);
        if (away > 0) {
            height += Noise.At(place.X, place.Y, 210, seed + 5) * 9 * Soft((away - 30) / 260)
                + Noise.At(place.X, place.Y, 38, seed + 9) * 1.5f * Soft((away - 10) / 50);
        } else if (island > 0) height += Noise.At(place.X, place.Y, 26, seed + 9) * 3;
        float dry = areIslands ? Soft(height) : Soft((away + 2) / 14);
        foreach (var level in places) if (level != except && level.Share(place) is > 0 and var share) height += (level.Height - height) * share * dry;
        return height;
    }

    (float Away, float Edge) ShoreAt(Vector2 place) {
        if (shore == null) return (shoreAway, 0);
        var near = shore.To(place);
        if (near.Distance >= FarShore) return (near.IsLeft ? FarShore : -FarShore, 0);
        // How high the shore is matters less and less far from it.
        float edge = shore.Mixed(place, near.Distance) * (1 - Soft((near.Distance - 450) / (FarShore - 450)));
        // Bays and rocks that no line tells.
        float uneven = Noise.At(place.X, place.Y, 34, seed + 3) * Math.Min(6, 1 + edge * 0.2f);
        return (Math.Clamp((near.IsLeft ? near.Distance : -near.Distance) + uneven, -FarShore, FarShore), edge);
    }

    // Its bed follows the ground, more evenly than that, and meets the heights that are given.
    GroundWay Paved(string name, ContentNode road) {
        var given = Needed(road, "points");
        var line = new GroundLine(Points(given), 5);
        var bed = line.Values;
        var isFixed = new bool[bed.Length];
        for (int i = 0; i < bed.Length; i++) bed[i] = Math.Max(Height(line.Points[i]), 1.6f);
        foreach (var point in given.List) {
            var place = point.Numbers(point.List.Count);
            if (place.Length < 3) continue;
            int at = NearestOf(line.Points, new(place[0], place[1]));
            (bed[at], isFixed[at]) = (place[2], true);
        }
        isFixed[0] = isFixed[^1] = true;
        for (int i = 0; i < bed.Length; i++)
            if (Array.Find(places, p => p.IsAsFound && Vector2.Distance(p.Centre, line.Points[i]) < p.Radius + RoadEdge) is { } level)
                (bed[i], isFixed[i]) = (level.Height, true);
        for (int round = 0; round < 60; round++)
            for (int i = 1; i < bed.Length - 1; i++) if (!isFixed[i]) bed[i] = (bed[i - 1] + bed[i] + bed[i + 1]) / 3;
        return new(name, line, Needed(road, "width").Number);
    }

    // In the bow of a road both of its ends count: else a step would run where one is as near as the other.
    static float Paved(float height, GroundWay road, Vector2 place, float away) {
        float inner = road.Width / 2 + 0.7f;
        if (away - inner > RoadReach - 10) return height;
        float bed = road.Line.Mixed(place, away);
        return TerrainCurveRampTool.Carved(bed, height, away, inner, inner + 3 + Math.Min(30, Math.Abs(height - bed) * 1.5f), Soft);
    }

    static int NearestOf(ReadOnlySpan<Vector2> points, Vector2 place) {
        int best = 0;
        for (int i = 1; i < points.Length; i++) if (Vector2.DistanceSquared(points[i], place) < Vector2.DistanceSquared(points[best], place)) best = i;
        return best;
    }

    // ---- what lies there ----

    public static readonly string[] Kinds = ["sand", "grass", "meadow", "scrub", "earth", "rock", "fields", "path"];

    /// <summary>How much of each kind, in their order; together 1.</summary>
    public void Cover(Vector2 place, float height, float slope, Span<float> shares) {
        shares.Clear();
        float left = 1, spots = Noise.At(place.X, place.Y, 24, seed + 11);
        float road = float.MaxValue;
        foreach (var way in roads) road = Math.Min(road, way.Line.To(place).Distance - way.Width / 2);
        Take(shares, 7, 1 - Soft((road + 1.2f + spots * 0.5f) / 2.4f));        // as wide as points are apart: the picture finds the edge between them
        Take(shares, 4, 0.6f * (1 - Soft((road + spots) / 2.5f)));
        // Crags instead of bald spots; cliffs reach down into the water.
        float crags = spots * 0.2f + Noise.At(place.X, place.Y, 9, seed + 15) * 0.45f + 0.4f * (1 - Soft((height - 2) / 5)) * Soft((slope - 0.35f) / 0.3f);
        Take(shares, 5, Soft((slope - 0.9f + crags) / 0.2f));
        Take(shares, 0, 1 - Soft((height - 1.9f - spots * 0.9f) / 1.3f));
        foreach (var level in places) Take(shares, 4, 0.85f * Soft(level.Earth(place) * 2 - 1) * Soft(spots * 2.4f + 0.35f));
        foreach (var field in fields) Take(shares, 6, Soft((field.Edge(place) + spots) / 1.6f));
        Take(shares, 3, Wood(place));
        Take(shares, 2, Soft(Noise.At(place.X, place.Y, 90, seed + 13) * 1.8f + 0.4f));
        shares[1] = left;

        void Take(Span<float> shares, int kind, float part) {
            shares[kind] += left * part;
            left *= 1 - part;
        }
    }

    /// <summary>From 0 outside of woods to 1 within.</summary>
    public float Wood(Vector2 place) {
        float most = 0, edge = Noise.At(place.X, place.Y, 60, seed + 17) * 0.35f;
        foreach (var wood in woods) most = Math.Max(most, Soft((1 - wood.Round(place) + edge) / 0.12f));
        return most;
    }

    // ---- as a whole ----

    /// <summary>The ground in points about two metres apart, with the cover in the order of these kinds.</summary>
    public GroundField ToField(List<ContentNode> layers) {
        int side = Math.Min((int)BitOperations.RoundUpToPowerOf2((uint)Math.Ceiling(Size / 2)) + 1, GroundField.MostSide);
        var kinds = layers.ConvertAll(static l =>
            Array.IndexOf(Kinds, l.Text) is >= 0 and var kind ? kind : throw l.Fault($"expected one of {string.Join(", ", Kinds)}"));
        var field = new GroundField(side, kinds.Count);
        float step = Size / (side - 1);
        int tiles = (side + Tile - 1) / Tile;
        Parallel.For(0, tiles * tiles, tile => {
            var (left, bottom) = (tile % tiles * Tile, tile / tiles * Tile);
            var near = new Ground(this, Corner + new Vector2(left + Tile / 2, bottom + Tile / 2) * step, Tile * 0.75f * step + 3);
            // One point more on each side, for the slopes.
            var heights = new float[(Tile + 2) * (Tile + 2)];
            for (int i = 0; i < heights.Length; i++)
                heights[i] = near.Height(Corner + new Vector2(left + i % (Tile + 2) - 1, bottom + i / (Tile + 2) - 1) * step);
            Span<float> shares = stackalloc float[Kinds.Length];
            for (int z = bottom; z < Math.Min(bottom + Tile, side); z++)
                for (int x = left; x < Math.Min(left + Tile, side); x++) {
                    int at = (z - bottom + 1) * (Tile + 2) + x - left + 1, to = z * side + x;
                    float slope = new Vector2(heights[at + 1] - heights[at - 1], heights[at + Tile + 2] - heights[at - Tile - 2]).Length() / (2 * step);
                    field.Heights[to] = (ushort)MathF.Round((heights[at] - Lowest) / Tall * 65535);
                    near.Cover(Corner + new Vector2(x, z) * step, heights[at], slope, shares);
                    int rest = 255, most = 0;
                    for (int k = 0; k < kinds.Count; k++) {
                        rest -= field.Cover[k][to] = (byte)(shares[kinds[k]] * 255);
                        if (field.Cover[k][to] > field.Cover[most][to]) most = k;
                    }
                    if (kinds.Count > 0) field.Cover[most][to] += (byte)rest;
                }
        });
        return field;
    }

    // ---- reading ----

    /// <summary>From 0 to 1, slow at both ends.</summary>
    public static float Soft(float t) {
        t = Math.Clamp(t, 0, 1);
        return t * t * (3 - 2 * t);
    }

    public static ContentNode Needed(ContentNode node, string member) => node.Get(member) ?? throw node.Fault($"expected \"{member}\"");

    /// <summary>The objects of a scene, or the one of an object's own file, where that puts it.</summary>
    public static List<ContentNode> Standing(Source file, ContentNode name) {
        var node = ContentNode.Read(name.Text, file.OpenNameless(name.Text) ?? throw name.Fault($"there is no file \"{name.Text}\""));
        return name.Text.EndsWith(".object.json", StringComparison.Ordinal) ? [node] : Needed(node, "objects").List;
    }

    public static Vector2 Place(ContentNode place) => new(place.Numbers(2));

    // X and z, and a height or the like.
    static List<Vector3> Points(ContentNode line) {
        if (line.List.Count < 2) throw line.Fault("expected at least two points");
        var points = line.List.ConvertAll(static p =>
            p.Numbers(Math.Clamp(p.List.Count, 2, 3)) is var n ? new Vector3(n[0], n.Length > 2 ? n[2] : 0, n[1]) : default);
        for (int i = 1; i < points.Count; i++)
            if (new Vector2(points[i].X - points[i - 1].X, points[i].Z - points[i - 1].Z).Length() < 0.1f)
                throw line.List[i].Fault("expected another place than the point before it");
        return points;
    }

    static List<ContentNode> All(ContentNode rules, string name, params string[] members) {
        var all = rules.Get(name)?.List ?? [];
        foreach (var one in all) one.Allow(members);
        return all;
    }
}
