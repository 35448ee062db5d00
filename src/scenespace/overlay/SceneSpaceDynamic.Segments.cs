using System.Numerics;

namespace TqSceneSpace;

// How far one gets in a straight line: on foot along the walkable heights, or through the air past floors and blocks.
public sealed partial class SceneSpaceDynamic {
    /// <summary>
    /// Walks straight from start towards end, on the layers that lead on from the start's height; the end's height plays no part.
    /// arrive is where the walk got to.
    /// </summary>
    public bool DirectWalkFromTo(
        object? walkObj, SpacePosition start, SpacePosition end, out SpacePosition arrive, int needWalkSize = 1, bool bStatic = false) {
        SegmentPointCheckerWalkable checker = SegmentPointCheckerWalkable.Get(
            this, SpaceCommon.HeightToNormalizeValue(start.Z), walkObj, needWalkSize, bStatic);
        bool arrived = SpaceCommon.WalkOnSegment(start.Pos2D, end.Pos2D, checker, out float t, SpaceCommon.DEFAULT_CROSS_POINT_WIDTH);
        arrive = new SpacePosition(Vector2.Lerp(start.Pos2D, end.Pos2D, t), SpaceCommon.NormalizeValueToHeight(checker.HeightValue));
        checker.Release();
        return arrived;
    }

    public bool CheckSegmentPointWalkable(object? walkObj, Vector2 pos, ref int inOutHeightValue, int needWalkSize, bool bStatic = false) {
        if (!IsInside(pos.X, pos.Y)) return false;
        int x = (int)pos.X;
        int y = (int)pos.Y;
        if (!TestWalk(walkObj, x, y, inOutHeightValue, bStatic, out int walkHeightValue)) return false;
        if (needWalkSize >= 2) {
            int half = needWalkSize / 2;
            if (x - half < 0 || x + half >= Width || y - half < 0 || y + half >= Height
                || !TestWalk(walkObj, x + half, y, walkHeightValue, bStatic, out _)
                || !TestWalk(walkObj, x - half, y, walkHeightValue, bStatic, out _)
                || !TestWalk(walkObj, x, y + half, walkHeightValue, bStatic, out _)
                || !TestWalk(walkObj, x, y - half, walkHeightValue, bStatic, out _)) {
                return false;
            }
        }
        inOutHeightValue = walkHeightValue;
        return true;
    }

    /// <summary>The same walk over the grid's own layers, the lowest within reach first.</summary>
    public bool DirectWalkFromToOnBase(SpacePosition start, SpacePosition end, out SpacePosition arrive) {
        int heightValue = SpaceCommon.HeightToNormalizeValue(start.Z);
        bool arrived = SpaceCommon.WalkOnSegment(start.Pos2D, end.Pos2D, (point, _, _) => {
            if (!IsInside(point.X, point.Y) || !m_kBaseSpace.IsWalkable((int)point.X, (int)point.Y, heightValue, out int walkHeightValue)) return false;
            heightValue = walkHeightValue;
            return true;
        }, out float t, SpaceCommon.DEFAULT_CROSS_POINT_WIDTH);
        arrive = new SpacePosition(Vector2.Lerp(start.Pos2D, end.Pos2D, t), SpaceCommon.NormalizeValueToHeight(heightValue));
        return arrived;
    }

    /// <summary>Finds the first position on the way from start to end that one can stand at and that the extra check accepts.</summary>
    public bool FindFirstWalkableFromTo(
        object? walkObj, SpacePosition start, SpacePosition end, out SpacePosition pos, Func<SpacePosition, bool>? additionalCheck = null) {
        SpacePosition found = start;
        bool any = SpaceCommon.FindOnSegment(start.Pos2D, end.Pos2D, (point, t1, t2) => {
            float guess = SpaceCommon.Lerp(start.Z, end.Z, (t1 + t2) / 2);
            if (!GetNearlyWalkHeight(walkObj, new SpacePosition(point, guess), out float walkHeight)) return false;
            found = new SpacePosition(point, walkHeight);
            return additionalCheck == null || additionalCheck(found);
        }, out float t);

        pos = start;
        if (!any) return false;
        if (t != 0) pos = found;
        else if (GetNearlyWalkHeight(walkObj, start, out float startHeight)) pos.Z = startHeight;
        return true;
    }

    /// <summary>
    /// Whether something can pass along a sloped line. Blocks stop it whose level exceeds its pass level; with bHitWalkable also floors
    /// within the range of its height, or any higher floor. arrive is where it got to.
    /// </summary>
    public bool DirectPassFromTo(
        object? checkObj, SpacePosition start, SpacePosition end, int passLevel, out SpacePosition arrive,
        bool bHitWalkable, float hitWalkableRange, bool bHitAnyHigherWalkable) {
        bool passed = SpaceCommon.WalkOnSegment(start.Pos2D, end.Pos2D, (point, t1, t2) => PassVertically(
            checkObj, point, SpaceCommon.Lerp(start.Z, end.Z, t1), SpaceCommon.Lerp(start.Z, end.Z, t2), passLevel,
            bHitWalkable, hitWalkableRange, bHitAnyHigherWalkable), out float t, SpaceCommon.DEFAULT_CROSS_POINT_WIDTH);
        arrive = SpacePosition.Lerp(start, end, t);
        return passed;
    }

    /// <summary>Whether something can rise or sink to another height without meeting a floor or a block.</summary>
    public bool CheckPassHeight(object? checkObj, SpacePosition start, float toHeight, int passLevel) =>
        PassVertically(checkObj, start.Pos2D, start.Z, toHeight, passLevel);

    /// <summary>Whether something can get from start to end by one vertical and one level move, in either order.</summary>
    public bool CheckInDirectPassFromTo(object? checkObj, SpacePosition start, SpacePosition end, int passLevel) {
        if (SpaceCommon.FloatEquals(start.Z, end.Z)) return PassLevelly(checkObj, start.Pos2D, end.Pos2D, end.Z, passLevel);
        return PassVertically(checkObj, start.Pos2D, start.Z, end.Z, passLevel)
                && PassLevelly(checkObj, start.Pos2D, end.Pos2D, end.Z, passLevel)
            || PassLevelly(checkObj, start.Pos2D, end.Pos2D, start.Z, passLevel)
                && PassVertically(checkObj, end.Pos2D, start.Z, end.Z, passLevel);
    }

    private bool PassVertically(
        object? checkObj, Vector2 pos, float fromHeight, float toHeight, int passLevel,
        bool hitWalkable = true, float hitRange = 0, bool hitAnyHigher = false) {
        if (!IsInside(pos.X, pos.Y)) return false;
        float lowest = MathF.Min(fromHeight, toHeight);
        if (lowest < m_kBaseSpace.MinSpaceHeight) return false;
        int x = (int)pos.X;
        int y = (int)pos.Y;
        int low = SpaceCommon.HeightToNormalizeValue(lowest);
        int high = SpaceCommon.HeightToNormalizeValue(MathF.Max(fromHeight, toHeight));
        if (hitWalkable) {
            int range = SpaceCommon.HeightRangeToNormalizeValue(hitRange);
            IGridWalkLayerChecker floorCheck = hitAnyHigher
                ? GridWalkLayerCheckHigher.Get(low - range)
                : GridWalkLayerCheckHeightRange.Get(low - range, high + range);
            if (_foreachWalkableHeightValueHighToLow(checkObj, x, y, floorCheck)) return false;
        }
        return !_isBlocked(checkObj, x, y, low, high, passLevel);
    }

    private bool PassLevelly(object? checkObj, Vector2 start, Vector2 end, float height, int passLevel) {
        if (!IsInside(start.X, start.Y) || !IsInside(end.X, end.Y)) return false;
        int heightValue = SpaceCommon.HeightToNormalizeValue(height);
        return SpaceCommon.WalkOnSegment(
            start, end, (point, _, _) => !_isBlocked(checkObj, (int)point.X, (int)point.Y, heightValue, passLevel),
            out _, SpaceCommon.DEFAULT_CROSS_POINT_WIDTH);
    }
}
