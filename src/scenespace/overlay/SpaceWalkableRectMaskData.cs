using System.Numerics;

namespace TqSceneSpace;

/// <summary>
/// A rectangular surface that can be put down in a scene at any angle: heights in metres above the place it is put down at,
/// column by column. A height below −500 marks a hole.
/// </summary>
public sealed class SpaceWalkableRectMaskData {
    private const float HOLE = -10000;

    /// <summary>The room that somebody needs to walk beneath the surface.</summary>
    private const float HEAD_ROOM = 2;

    public SpaceWalkableRectMaskData(int xLength, int yLength, Vector2 localCenter, float[]? heights) {
        XLength = xLength;
        YLength = yLength;
        LocalCenter = localCenter;
        Heights = heights;
    }

    public int XLength { get; set; }
    public int YLength { get; set; }

    /// <summary>The point of the surface that comes to lie on the given position, and about which it turns.</summary>
    public Vector2 LocalCenter { get; set; }

    public float[]? Heights { get; set; }

    /// <summary>
    /// Works out what a group has to add for the surface to lie at a position, turned clockwise by degrees.
    /// With enableBlockBetweenHeights the ground beneath the surface is blocked.
    /// </summary>
    public void CreateDynamicData(
        SceneSpaceDynamic space, SpacePosition position, float rotationAngle, out List<SpacePosition> walkableList,
        out List<GridBlockInfo> blockRangeList, bool enableBlockBetweenHeights) {
        walkableList = [];
        blockRangeList = [];
        if (Heights == null || Heights.Length != (long)XLength * YLength) {
            SpaceLog.Error(
                $"[SpaceWalkableRectMaskData] Heights array is invalid: length={Heights?.Length}, expected={(long)XLength * YLength}");
            return;
        }

        // Quarter turns are exact: the centres of cells may lie right on the edge of the surface.
        (double sine, double cosine) = Math.SinCos(rotationAngle * Math.PI / 180);
        (float sin, float cos) = ((float)Math.Round(sine, 12), (float)Math.Round(cosine, 12));
        GetBounds(position, cos, sin, out IntVector2 min, out IntVector2 max);
        // Wide counters, because a position far outside any map reaches the last integer.
        for (long x = min.X; x <= max.X; x++) {
            for (long y = min.Y; y <= max.Y; y++) {
                Vector2 center = new(x + 0.5f, y + 0.5f);
                Vector2 local = RotateCW(center - position.Pos2D, cos, -sin) + LocalCenter;
                if (!(local.X >= 0 && local.X < XLength && local.Y >= 0 && local.Y < YLength)) continue;
                float maskHeight = _getBilinearHeight(local.X, local.Y);
                if (maskHeight < SceneSpaceStatic.HEIGHT_BASE) continue;

                SpacePosition surface = new(center, position.Z + maskHeight);
                walkableList.Add(surface);
                if (!enableBlockBetweenHeights || !space.GetNearlyWalkHeight(null, surface, out float ground)) continue;
                if (!(ground + HEAD_ROOM < surface.Z)) continue;
                blockRangeList.Add(new GridBlockInfo {
                    GridPos = ((int)x, (int)y),
                    Low = ground - HEAD_ROOM,
                    High = surface.Z - HEAD_ROOM,
                });
            }
        }
        SpaceLog.Info(
            $"[SpaceWalkableRectMaskData] generates walkable positions: {walkableList.Count}, blocks: {blockRangeList.Count}, " +
            $"range: [{min.X},{min.Y}] ~ [{max.X},{max.Y}]");
    }

    /// <summary>Turns a vector clockwise by the angle with this cosine and sine.</summary>
    public static Vector2 RotateCW(Vector2 vector, float cos, float sin) =>
        new(vector.X * cos + vector.Y * sin, vector.Y * cos - vector.X * sin);

    private void GetBounds(SpacePosition position, float cos, float sin, out IntVector2 min, out IntVector2 max) {
        min = (int.MaxValue, int.MaxValue);
        max = (int.MinValue, int.MinValue);
        foreach (Vector2 corner in (ReadOnlySpan<Vector2>)[new(0, 0), new(XLength, 0), new(XLength, YLength), new(0, YLength)]) {
            IntVector2 cell = (position + RotateCW(corner - LocalCenter, cos, sin)).GridPos;
            min = IntVector2.Min(min, cell);
            max = IntVector2.Max(max, cell);
        }
    }

    /// <summary>The heights are those of the cells' centres; beside a hole the point's own cell stands in.</summary>
    private float _getBilinearHeight(float x, float y) {
        int column = (int)MathF.Floor(x);
        int row = (int)MathF.Floor(y);
        float own = _getHeight(column, row);
        if (own < SceneSpaceStatic.HEIGHT_BASE) return own;

        float fx = x - column - 0.5f;
        float fy = y - row - 0.5f;
        if (fx < 0) {
            column--;
            fx++;
        }
        if (fy < 0) {
            row--;
            fy++;
        }
        float near = SpaceCommon.Lerp(_getHeightOrReference(column, row, own), _getHeightOrReference(column + 1, row, own), fx);
        float far = SpaceCommon.Lerp(_getHeightOrReference(column, row + 1, own), _getHeightOrReference(column + 1, row + 1, own), fx);
        return SpaceCommon.Lerp(near, far, fy);
    }

    private float _getHeightOrReference(int x, int y, float referenceHeight) {
        float height = _getHeight(x, y);
        return height < SceneSpaceStatic.HEIGHT_BASE ? referenceHeight : height;
    }

    private float _getHeight(int x, int y) =>
        (uint)x < (uint)XLength && (uint)y < (uint)YLength ? Heights![x * YLength + y] : HOLE;
}
