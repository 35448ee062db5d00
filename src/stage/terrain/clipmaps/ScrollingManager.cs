using System.Numerics;

namespace Vexmoor.GPUDrivenTerrain;

/// <summary>
/// Says which parts of a texture must be baked again when the place moves that it follows. The texture shows a window of square patches;
/// each patch of the world always lies at the same place of it, so only those that come into the window are new.
/// </summary>
public sealed class ScrollingManager : IDisposable {
    const float Farthest = 655350;

    /// <summary>Patches from left to right and from top to bottom, without the last ones.</summary>
    public record struct IndexRegion(int Left, int Top, int Right, int Bottom) {
        public readonly bool IsValid => Left < Right && Top < Bottom;

        public readonly IndexRegion Intersect(IndexRegion region) =>
            new(Math.Max(Left, region.Left), Math.Max(Top, region.Top), Math.Min(Right, region.Right), Math.Min(Bottom, region.Bottom));

        public readonly WorldRegionToUVRegion ConvertToWorldRegionToUVRegion(int patchSize, int pathCountPerRow) {
            Vector2 from = new Vector2(Left, Top) / pathCountPerRow, to = new Vector2(Right, Bottom) / pathCountPerRow;
            var start = Vector2.Clamp(from - new Vector2(MathF.Floor(from.X), MathF.Floor(from.Y)), default, Vector2.One);
            return new(new(patchSize * Left, 0, patchSize * Top), new(patchSize * Right, 0, patchSize * Bottom), start, to - from + start);
        }
    }

    /// <summary>A piece of the world, and where it lies in the texture.</summary>
    public readonly record struct WorldRegionToUVRegion(Vector3 LT_World, Vector3 RB_World, Vector2 LT_UV, Vector2 RB_UV);

    public int lastPatchX = -65535, lastPatchY = -65535;
    public Vector2 lastPos = new(float.NegativeInfinity);
    /// <summary>Smaller moves are passed over, in metres.</summary>
    public float distanceThreshold = 2;
    public int patchSize = 24, patchCount = 4;
    public bool debugBake;
    public bool dividePatch = true, dividePatchOnlyIfLargeArea = true;
    /// <summary>Regions that one call gives; 0: all.</summary>
    public int patchLimit = 1;
    /// <summary>The next call gives all that wait.</summary>
    public bool flushPatches;

    /// <summary>Something in the window is not baked yet.</summary>
    public bool IsWaiting => temp_IndexRegionStack.Count > 0;

    readonly List<IndexRegion> temp_IndexRegions = [], temp_TotalIndexRegions = [];
    readonly List<WorldRegionToUVRegion> temp_WorldRegionToUVRegions = [];
    readonly Stack<IndexRegion> temp_IndexRegionStack = [];

    /// <summary>What is to be baked now, good until the next call; null: nothing.</summary>
    public List<WorldRegionToUVRegion>? GetRegions(Vector3 centerPos) {
        var place = new Vector2(centerPos.X, centerPos.Z);
        if (!(Math.Abs(place.X) <= Farthest && Math.Abs(place.Y) <= Farthest)) return GetRegionsLimited();
        if (Vector2.Distance(place, lastPos) < distanceThreshold) { if (!debugBake) return GetRegionsLimited(); } else lastPos = place;
        var (x, y) = PatchOf(place);
        if (!debugBake && (x, y) == (lastPatchX, lastPatchY)) return GetRegionsLimited();

        int dx = Math.Clamp(x - lastPatchX, -patchCount, patchCount), dy = Math.Clamp(y - lastPatchY, -patchCount, patchCount);
        if (Math.Abs(dx) == patchCount || Math.Abs(dy) == patchCount) flushPatches = true;      // nothing of what is there may be shown
        if (Math.Abs(dy) == patchCount) dx = 0;         // the rows are the whole window
        if (!debugBake || dx != 0 || dy != 0) temp_WorldRegionToUVRegions.Clear();
        temp_TotalIndexRegions.Clear();
        var (left, top, right, bottom) = Window(x, y);
        if (dx > 0) {
            temp_TotalIndexRegions.AddRange(DivideRegion(right - dx, top, right, bottom, patchCount));
            right -= dx;
        } else if (dx < 0) {
            temp_TotalIndexRegions.AddRange(DivideRegion(left, top, left - dx, bottom, patchCount));
            left -= dx;
        }
        if (left < right && dy > 0) temp_TotalIndexRegions.AddRange(DivideRegion(left, bottom - dy, right, bottom, patchCount));
        else if (left < right && dy < 0) temp_TotalIndexRegions.AddRange(DivideRegion(left, top, right, top - dy, patchCount));
        (lastPatchX, lastPatchY) = (x, y);
        if (patchLimit != 0 || flushPatches) {
            foreach (var region in temp_TotalIndexRegions) temp_IndexRegionStack.Push(region);
            return GetRegionsLimited();
        }
        foreach (var region in temp_TotalIndexRegions) temp_WorldRegionToUVRegions.Add(region.ConvertToWorldRegionToUVRegion(patchSize, patchCount));
        return temp_WorldRegionToUVRegions;
    }

    /// <summary>What still waits, the newest first, as much of it as one call may give.</summary>
    public List<WorldRegionToUVRegion>? GetRegionsLimited() {
        if (patchLimit == 0 && !flushPatches || temp_IndexRegionStack.Count == 0) return null;
        temp_WorldRegionToUVRegions.Clear();
        var (x, y) = PatchOf(lastPos);
        var window = Window(x, y);
        while (temp_IndexRegionStack.Count > 0 && (flushPatches || temp_WorldRegionToUVRegions.Count < patchLimit)) {
            if (temp_IndexRegionStack.Pop().Intersect(window) is not { IsValid: true } region) continue;
            temp_WorldRegionToUVRegions.Add(region.ConvertToWorldRegionToUVRegion(patchSize, patchCount));
        }
        flushPatches = false;
        return temp_WorldRegionToUVRegions;
    }

    /// <summary>Cuts a region where the texture begins anew, so that each piece lies in it unbroken; small ones into strips or patches.</summary>
    public List<IndexRegion> DivideRegion(int l, int t, int r, int b, int size) {
        temp_IndexRegions.Clear();
        int wx = size * (int)MathF.Floor((float)l / size + 1), wz = size * (int)MathF.Floor((float)t / size + 1);
        bool isFine = dividePatch && (!dividePatchOnlyIfLargeArea || (b - t) * (r - l) <= size), cutsX = wx < r, cutsZ = wz < b;
        if (isFine) {
            int stepX = cutsZ && !cutsX ? r - l : 1, stepZ = cutsX && !cutsZ ? b - t : 1;
            for (int i = l; i < r; i += stepX) for (int j = t; j < b; j += stepZ) temp_IndexRegions.Add(new(i, j, i + stepX, j + stepZ));
            return temp_IndexRegions;
        }
        var (middleX, middleZ) = (cutsX ? wx : r, cutsZ ? wz : b);
        Add(l, t, middleX, middleZ);
        Add(l, middleZ, middleX, b);
        Add(middleX, t, r, middleZ);
        Add(middleX, middleZ, r, b);
        return temp_IndexRegions;

        void Add(int left, int top, int right, int bottom) { if (left < right && top < bottom) temp_IndexRegions.Add(new(left, top, right, bottom)); }
    }

    public void Dispose() {
        temp_IndexRegions.Clear();
        temp_TotalIndexRegions.Clear();
        temp_WorldRegionToUVRegions.Clear();
        temp_IndexRegionStack.Clear();
    }

    (int X, int Y) PatchOf(Vector2 place) => ((int)MathF.Floor(place.X / patchSize + 0.5f), (int)MathF.Floor(place.Y / patchSize + 0.5f));

    IndexRegion Window(int x, int y) => new(x - patchCount / 2, y - patchCount / 2, x + patchCount / 2, y + patchCount / 2);
}
