/*
 * Keeps track of which entities come into and go out of each other's sight. Add and Move only keep
 * positions and cells up to date; Look then compares what lies in range with what each entity saw
 * before, and counts Enters and Leaves. An entity is known by its index in the order of Add. Range
 * is tested on X and Z apart, so sight is a square and not a circle.
 */
using System.Numerics;

namespace Bench.GameHost;

/// <summary>The usual way to find out who sees whom: a hash of cells as wide as the range, and for each entity what it saw before.</summary>
sealed class PlainGrid(float range) {
    readonly Dictionary<(int, int), List<int>> cells = [];
    readonly List<(Vector3 Pos, (int, int) Cell, HashSet<int> Seen)> entities = [];
    readonly HashSet<int> found = [];

    public long Enters { get; private set; }
    public long Leaves { get; private set; }

    (int, int) CellOf(Vector3 pos) => ((int)MathF.Floor(pos.X / range), (int)MathF.Floor(pos.Z / range));

    public void Add(Vector3 pos) {
        (int, int) cell = CellOf(pos);
        // Count is the index that the entity is about to get, so this has to come before
        // entities.Add.
        At(cell).Add(entities.Count);
        entities.Add((pos, cell, []));
    }

    List<int> At((int, int) cell) => cells.TryGetValue(cell, out List<int>? there) ? there : cells[cell] = [];

    public void Move(int entity, Vector3 pos) {
        (_, (int, int) old, HashSet<int> seen) = entities[entity];
        (int, int) cell = CellOf(pos);
        if (cell != old) {
            At(old).Remove(entity);
            At(cell).Add(entity);
        }
        entities[entity] = (pos, cell, seen);
    }

    public void Look() {
        for (int i = 0; i < entities.Count; i++) {
            (Vector3 pos, (int x, int z), HashSet<int> seen) = entities[i];
            found.Clear();
            // A cell is as wide as the range, so whatever is in sight lies in the entity's own
            // cell or the eight around it.
            for (int dx = -1; dx <= 1; dx++) {
                for (int dz = -1; dz <= 1; dz++) {
                    if (!cells.TryGetValue((x + dx, z + dz), out List<int>? there)) continue;
                    foreach (int other in there) {
                        Vector3 far = entities[other].Pos - pos;
                        if (other != i && MathF.Abs(far.X) <= range && MathF.Abs(far.Z) <= range) found.Add(other);
                    }
                }
            }
            foreach (int other in found) if (seen.Add(other)) Enters++;
            // By now seen holds all of found, so equal counts mean equal sets, and nobody has
            // left.
            if (seen.Count == found.Count) continue;
            foreach (int other in seen) {
                if (found.Contains(other)) continue;
                // Current .NET lets a HashSet lose items during its own foreach; adding one there
                // would make the loop throw.
                seen.Remove(other);
                Leaves++;
            }
        }
    }
}
