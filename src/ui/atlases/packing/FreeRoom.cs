using Engine.Maths;

namespace Client.UI;

/// <summary>The free room of a sheet as the largest rectangles that fit into it, which overlap each other.</summary>
sealed class FreeRoom {
    readonly List<RectInt> free = [], cut = [];

    public FreeRoom(int width, int height) => Reset(width, height);

    public void Reset(int width, int height) {
        free.Clear();
        free.Add(new(0, 0, width, height));
    }

    /// <summary>Takes the place that costs least; none when there is none.</summary>
    public RectInt? Take(int width, int height, Func<RectInt, Vector2Int, long> cost) {
        RectInt? best = null;
        long least = long.MaxValue;
        foreach (var room in free) {
            if (room.Width < width || room.Height < height || cost(room, new(width, height)) is var c && c >= least) continue;
            (best, least) = (new(room.X, room.Y, width, height), c);
        }
        if (best is { } taken && width > 0 && height > 0) Cut(taken);
        return best;
    }

    // Every rectangle that it meets leaves up to four smaller ones; those that lie in others are not needed.
    void Cut(RectInt taken) {
        cut.Clear();
        for (int i = free.Count - 1; i >= 0; i--) {
            var room = free[i];
            if (!room.Overlaps(taken)) continue;
            free[i] = free[^1];
            free.RemoveAt(free.Count - 1);
            if (taken.X > room.X) cut.Add(room with { Width = taken.X - room.X });
            if (taken.XMax < room.XMax) cut.Add(new(taken.XMax, room.Y, room.XMax - taken.XMax, room.Height));
            if (taken.Y > room.Y) cut.Add(room with { Height = taken.Y - room.Y });
            if (taken.YMax < room.YMax) cut.Add(new(room.X, taken.YMax, room.Width, room.YMax - taken.YMax));
        }
        for (int i = 0; i < cut.Count; i++) if (!IsInAnother(i)) free.Add(cut[i]);
    }

    bool IsInAnother(int number) {
        var part = cut[number];
        foreach (var room in free) if (Holds(room, part)) return true;
        for (int i = 0; i < cut.Count; i++) if (i != number && Holds(cut[i], part) && (i < number || cut[i] != part)) return true;
        return false;
    }

    static bool Holds(RectInt room, RectInt part) => part.X >= room.X && part.Y >= room.Y && part.XMax <= room.XMax && part.YMax <= room.YMax;
}
