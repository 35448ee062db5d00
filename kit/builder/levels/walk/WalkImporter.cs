using System.Numerics;
using Engine;
using Engine.Assets;

namespace Builder;

/// <summary>
/// Where one can walk in a scene: "yard.walk.json" in the game's folder gives yard_dynamicmapdata.bytes with the cells and
/// yard_waypointruntimedata.bytes with the waypoints. A level has the same rules as its "walk".
/// </summary>
sealed class WalkImporter : IImporter {
    internal static readonly string[] Names = ["scenes", "from", "to", "lowest", "reach"];

    const int MostDetour = 60;

    public int Version => 8;
    public string KeyOf(string path) => StoredForms.Walking;
    public bool NeedsMainThread => true;
    public bool Takes(string path) => path.EndsWith(".walk.json", StringComparison.Ordinal);

    public void Import(Source file) => Make(file, file.Node, new(file), null);

    /// <summary>
    /// "scenes" are those, or objects, whose colliders count, "from" and "to" the area, "lowest" the height below which nobody walks, and
    /// "reach" places that one must get to on foot. On a ground these are its own places too.
    /// </summary>
    public static void Make(Source file, ContentNode rules, Solids solids, GroundPoints? points) {
        var ground = points?.Ground;
        rules.Allow(Names);
        foreach (var scene in rules.Get("scenes")?.List ?? []) solids.AddScene(scene);
        var (from, to) = (Ground.Place(Ground.Needed(rules, "from")), Ground.Place(Ground.Needed(rules, "to")));
        if (!(to.X > from.X && to.Y > from.Y && to.X - from.X <= 2048 && to.Y - from.Y <= 2048))
            throw rules.Fault("expected \"from\" lower than \"to\", and up to 2,048 m between them");
        var map = new WalkMap(file, from, to, rules.Get("lowest")?.Number ?? float.MinValue, solids.Corners, points);
        foreach (var place in rules.Get("reach")?.Members ?? []) Check(place.Name, Ground.Place(place.Value), 1, place.Value);
        foreach (string name in ground?.PlaceNames ?? [])
            if (ground!.Place(name)! is var place && Vector2.Clamp(place.Centre, from, to) == place.Centre) Check(name, place.Centre, place.Radius, rules);
        foreach (var (place, other) in map.Detours(MostDetour))
            file.Faults.Add(new(rules.File, rules.Line, $"from {place.X}, {place.Y} to {other.X}, {other.Y} beside it "
                + $"one walks more than {MostDetour} m, and only a ledge lies between them"));
        string called = file.Path[..(file.Path.LastIndexOf('/') + 1)] + AssetData.NameOf(file.Path).ToLowerInvariant();
        file.AddFor(called + "_dynamicmapdata.bytes", typeof(TextAsset), map.ToFile(), compress: false);
        byte[] net = file.Once("net", $"{WalkNet.Version} {points?.Key} {map.Key}", () => new WalkNet(map, ground).ToFile());
        file.AddFor(called + "_waypointruntimedata.bytes", typeof(TextAsset), net, compress: false);

        void Check(string name, Vector2 centre, float radius, ContentNode node) {
            for (float x = -radius; x <= radius; x++)
                for (float z = -radius; z <= radius; z++) {
                    int slot = map.SlotAt(centre + new Vector2(x, z)), end = slot / WalkMap.Slots * WalkMap.Slots + WalkMap.Slots;
                    for (; slot >= 0 && slot < end; slot++)
                        if (map.IsThere(slot) && map.PieceOf(slot) == map.MainPiece) return;
                }
            file.Faults.Add(new(node.File, node.Line, $"\"{name}\" can't be reached on foot"));
        }
    }
}
