using System.Numerics;
using Engine;
using Engine.Collisions;
using TqSceneSpace;

namespace Client.Navigation;

// Single questions about places and straight lines.
public static partial class TqSpace {
    const float Nothing = 0.00001f, Beside = 0.01f;
    const int MostChecks = 10000;

    static readonly Func<Vector2, bool> isWalkableNear = static at => {
        if (!_sceneSpace!.GetNearlyWalkHeight(null, new Vector3(at.X, searchHeight, at.Y).ToSpacePos(), out float height)) return false;
        searchHeight = height;
        return true;
    };
    static float searchHeight;

    static IntVector2 CellAt(int x, int z) => new(x - Corner.X, z - Corner.Z);

    /// <summary>One can stand there, up to 2 m above or below.</summary>
    public static bool IsWalkable(Vector3 pos) => _sceneSpace?.IsWalkable(null, pos.ToSpacePos(), out _) == true;

    /// <summary>One could stand there if nothing had come since.</summary>
    internal static bool IsClosed(Vector3 pos) => _sceneSpace != null && pos.ToSpacePos() is var place
        && _sceneSpace.IsWalkable(null, place, out _, bStatic: true) && !_sceneSpace.IsWalkable(null, place, out _);

    /// <summary>One can stand there at any height.</summary>
    public static bool IsWalkable(float x, float z) => _sceneSpace?.GetHighestWalkHeight(null, CellAt((int)MathF.Floor(x), (int)MathF.Floor(z)), out _) == true;

    public static float GetHighestWalkHeight(float x, float z) =>
        _sceneSpace?.GetHighestWalkHeight(null, new((int)(x - Corner.X), (int)(z - Corner.Z)), out float height) == true ? height : InValidHeight;

    /// <summary>The height to stand at that is nearest to the place's own; with "bSmooth" without steps from cell to cell.</summary>
    public static float GetNearlyWalkHeight(Vector3 pos, bool bSmooth) {
        var place = pos.ToSpacePos();
        if (_sceneSpace?.GetNearlyWalkHeight(null, place, out float height) != true) return InValidHeight;
        return bSmooth ? _sceneSpace.GetSmoothWalkPos(new(place.Pos2D, height)).Z : height;
    }

    /// <summary>The lowest height to stand at, or that of the ground where nobody can.</summary>
    public static float GetBaseHeight(float x, float z) => _sceneSpace?.GetBaseHeight(MathF.Floor(x) - Corner.X, MathF.Floor(z) - Corner.Z) ?? InValidHeight;

    /// <summary>Whether one gets there on a straight line, and else how far.</summary>
    public static bool CheckDirectWalk(Vector3 from, Vector3 to, out float arrivePosX, out float arrivePosY, out float arrivePosZ) {
        var arrive = from.ToSpacePos();
        bool arrives = _sceneSpace?.DirectWalkFromTo(null, arrive, to.ToSpacePos(), out arrive) == true;
        Give(arrive.ToClientPos(), out arrivePosX, out arrivePosY, out arrivePosZ);
        return arrives;
    }

    /// <summary>Whether something gets there by one level and one upright move.</summary>
    public static bool CheckIndirectPass(Vector3 from, Vector3 to, int passLevel) =>
        _sceneSpace?.CheckInDirectPassFromTo(null, from.ToSpacePos(), to.ToSpacePos(), passLevel) == true;

    /// <summary>Whether something that flies is stopped on the way, and where.</summary>
    public static bool HitBlock(Vector3 from, Vector3 to, int passLevel, out float arriveX, out float arriveY, out float arriveZ) {
        var arrive = to.ToSpacePos();
        bool isHit = _sceneSpace?.DirectPassFromTo(null, from.ToSpacePos(), arrive, passLevel, out arrive, true, 0, false) == false;
        Give(isHit ? arrive.ToClientPos() : to, out arriveX, out arriveY, out arriveZ);
        return isHit;
    }

    /// <summary>The nearest place to stand at, in growing diamonds.</summary>
    public static bool SearchWalkableAround(Vector3 pos, float rangeAabb, out Vector3 resultPos, float minRangeAabb) {
        resultPos = pos;
        if (_sceneSpace == null) return false;
        searchHeight = pos.Y;
        bool isFound = SpaceCommon.SearchAround(
            new(pos.X, pos.Z), minRangeAabb, rangeAabb, 1, isWalkableNear, out var found, Low, Low + GetMapSize(), MostChecks);
        if (isFound) resultPos = new(found.X, searchHeight, found.Y);
        return isFound;
    }

    static Vector2 Low => new(Corner.X, Corner.Z);

    /// <summary>Cells along x and z.</summary>
    public static Vector2 GetMapSize() => _sceneSpace == null ? default : new(_sceneSpace.Width, _sceneSpace.Height);

    /// <summary>Whether there may be a way: both lie on the same piece of ground.</summary>
    public static bool CanArriveTo(int startX, int startZ, int endX, int endZ) =>
        _sceneSpace?.IsWalkableAndCanArriveTo(null, startX - Corner.X, startZ - Corner.Z, endX - Corner.X, endZ - Corner.Z) ?? true;

    /// <summary>Whether something that moves is in the way, and where one ends then; "bSlide" goes on beside it.</summary>
    public static bool CheckDynamicObstruct(Vector3 from, Vector3 to, bool bSlide, out float arriveX, out float arriveY, out float arriveZ) {
        int mask = Layers.Mask("DynamicObstruct");
        float length = Vector3.Distance(from, to);
        CastHit hit = default;
        bool isHit = length >= Beside && Physics.RayCast(new(from, to - from), out hit, length, mask);
        var arrive = isHit ? bSlide ? Slide(to, hit, mask) : hit.Point + hit.Normal * Beside : length < Beside ? from : to;
        Give(arrive, out arriveX, out arriveY, out arriveZ);
        return isHit;
    }

    static Vector3 Slide(Vector3 to, CastHit hit, int mask) {
        var beside = hit.Point + hit.Normal * Beside;
        var rest = to - hit.Point;
        rest -= hit.Normal * Vector3.Dot(rest, hit.Normal);
        if (rest.LengthSquared() <= Beside * Beside) return beside;
        return Physics.RayCast(new(beside, rest), out var next, rest.Length(), mask) ? next.Point + next.Normal * Beside : beside + rest;
    }

    static void Give(Vector3 p, out float x, out float y, out float z) => (x, y, z) = (p.X, p.Y, p.Z);
}
