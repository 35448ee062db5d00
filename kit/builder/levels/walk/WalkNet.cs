/*
 * Lays a graph of waypoints over a walk map and turns it into bytes. The constructor sets
 * waypoints along the roads, then in squares of the map that have none, and only then links them,
 * because linking looks up the finished list. ToFile searches the map again, from all waypoints at
 * once, to find which one serves each slot, and writes that table ahead of the waypoints with
 * their links. In memory a waypoint goes by its index in nodes; in the file numbers start at 1, so
 * that 0 can mean none.
 */
using System.Numerics;
using System.Runtime.InteropServices;
using Client.Navigation;

namespace Builder;

/// <summary>Waypoints over a walk map: along the roads, and wherever else there is ground. Those of a road are quicker to follow.</summary>
sealed class WalkNet {
    /// <summary>Rises when the same map gives other waypoints.</summary>
    public const int Version = 2;

    const int Square = 24, Reach = 56;                  // metres between waypoints off the roads, and how far links lead
    const float AlongRoad = 14, OnRoad = 0.55f;

    sealed record Node(int Slot, string Road) { public List<(int To, int Cost)> Links { get; } = []; }

    // Slots that can be reached from a waypoint, each with its cell in the square round that, and with its steps.
    sealed record Search(List<(int Slot, int Cell, int Steps)> Open, bool[] IsKnown);

    /// <summary>
    /// A window of Reach cells to either side of the waypoint's own, 113 across, so that a search
    /// of at most Reach steps can't leave it.
    /// </summary>
    const int Side = 2 * Reach + 1;

    readonly WalkMap map;
    readonly List<Node> nodes = [];
    readonly Dictionary<int, int> numbers = [];         // by slot

    public WalkNet(WalkMap map, Ground? ground) {
        this.map = map;
        foreach (string name in ground?.RoadNames ?? []) {
            var line = ground!.Road(name)!.Line;
            for (float at = 0; at < line.Length; at += AlongRoad) Add(Nearest(line.At(at).Place - map.Corner, 2), name);
        }
        var taken = nodes.Select(n => SquareOf(n.Slot)).ToHashSet();
        for (int z = 0; z < map.Depth; z += Square)
            for (int x = 0; x < map.Width; x += Square)
                if (!taken.Contains((x / Square, z / Square)))
                    Add(Nearest(new(x + Square / 2, z + Square / 2), Square / 2 - 1), "");
        // Each Link adds only to its own node and just reads nodes and numbers, so calls can run
        // side by side; the large search buffers are reused within a thread.
        Parallel.For(0, nodes.Count,
            static () => new Search([], new bool[Side * Side * WalkMap.Slots]), (number, _, search) => Link(number, search), static _ => { });
    }

    (int, int) SquareOf(int slot) => (slot / WalkMap.Slots % map.Width / Square, slot / WalkMap.Slots / map.Width / Square);

    /// <summary>
    /// Drops -1, and a slot keeps its first waypoint: where two roads meet on one, the earlier
    /// road's name stays.
    /// </summary>
    void Add(int slot, string road) { if (slot >= 0 && numbers.TryAdd(slot, nodes.Count)) nodes.Add(new(slot, road)); }

    // In growing squares; of several heights the lowest.
    int Nearest(Vector2 at, int most) {
        // The first and last row of a ring are walked cell by cell, the rows between only at their
        // two ends. A cell whose lowest slot lies outside the main piece is passed over, even if a
        // higher one belongs to it.
        for (int ring = 0; ring <= most; ring++)
            for (int dz = -ring; dz <= ring; dz++)
                for (int dx = -ring; dx <= ring; dx += Math.Abs(dz) == ring ? 1 : 2 * ring)
                    if (map.SlotAt(map.Corner + at + new Vector2(dx, dz), -1000) is >= 0 and var slot && map.PieceOf(slot) == map.MainPiece) return slot;
        return -1;
    }

    // To the others that can be walked to near by.
    Search Link(int number, Search search) {
        const int middle = Reach * Side + Reach;
        var (open, isKnown) = search;
        var node = nodes[number];
        open.Clear();
        Array.Clear(isKnown);
        open.Add((node.Slot, middle, 0));
        isKnown[middle * WalkMap.Slots + node.Slot % WalkMap.Slots] = true;
        // The list grows while it is read, so slots come in order of their steps and each is first
        // met by a shortest way.
        for (int i = 0; i < open.Count; i++) {
            var (slot, cell, steps) = open[i];
            if (i > 0 && numbers.TryGetValue(slot, out int other)) {
                float straight = Vector2.Distance(PlaceOf(slot), PlaceOf(node.Slot));
                bool isOnRoad = node.Road != "" && node.Road == nodes[other].Road;
                // Steps go only along x and z, so slanting ways count too many: 10 cells by 10 are
                // 20 steps but 14.1 m straight, which costs 15, or 8 along one road.
                node.Links.Add((other, Math.Max(1, (int)(Math.Max(straight, steps * 0.75f) * (isOnRoad ? OnRoad : 1)))));
            }
            for (int d = 0; d < 4 && steps < Reach; d++) {
                if (map.Next(slot, d) is not (>= 0 and var next)) continue;
                int beside = cell + (d % 2 == 0 ? 1 : Side) * (d < 2 ? 1 : -1);
                ref bool isHere = ref isKnown[beside * WalkMap.Slots + next % WalkMap.Slots];
                if (!isHere) open.Add((next, beside, steps + 1));
                isHere = true;
            }
        }
        return search;
    }

    Vector2 PlaceOf(int slot) => new(slot / WalkMap.Slots % map.Width, slot / WalkMap.Slots / map.Width);

    // ---- the file ----

    public unsafe byte[] ToFile() {
        var serves = Serve();
        var words = new List<int>([map.Width, map.Depth, map.Width * map.Depth]);
        var upper = new List<int>();
        for (int x = 0; x < map.Width; x++)
            for (int z = 0; z < map.Depth; z++) {
                int cell = (z * map.Width + x) * WalkMap.Slots, lowest = 0;
                for (int slot = cell; slot < cell + WalkMap.Slots; slot++) {
                    if (!map.IsThere(slot) || serves[slot] == 0) continue;
                    // Holds while z stays below 4,096 and x below 2,048: x 3, z 5, layer 1 gives
                    // 3,147,009.
                    if (map.LayerOf(slot) is > 0 and var layer) upper.AddRange([x << 20 | z << 8 | layer, serves[slot]]); else lowest = serves[slot];
                }
                words.Add(lowest);
            }
        words.Add(upper.Count / 2);
        words.AddRange(upper);
        words.Add(nodes.Count);
        for (int i = 0; i < nodes.Count; i++) {
            var (place, links) = (PlaceOf(nodes[i].Slot), nodes[i].Links);
            words.AddRange([i + 1, (int)place.X, (int)place.Y, map.LayerOf(nodes[i].Slot), 0, links.Count,
                .. links.SelectMany(static l => (int[])[l.To + 1, l.Cost])]);
        }
        return MemoryMarshal.AsBytes(CollectionsMarshal.AsSpan(words)).ToArray();
    }

    // The waypoint that is nearest to each cell, on foot.
    int[] Serve() {
        var serves = new int[map.Width * map.Depth * WalkMap.Slots];
        var open = new Queue<int>();
        for (int i = 0; i < nodes.Count; i++) {
            serves[nodes[i].Slot] = i + 1;
            open.Enqueue(nodes[i].Slot);
        }
        // Waypoints all start at no steps, so a slot goes to the one with the fewest, on a tie to
        // the lower number; what none reaches keeps 0.
        while (open.TryDequeue(out int slot))
            for (int d = 0; d < 4; d++)
                if (map.Next(slot, d) is >= 0 and var next && serves[next] == 0) {
                    serves[next] = serves[slot];
                    open.Enqueue(next);
                }
        return serves;
    }
}
