using System.Numerics;
using Client.Scripts;
using Engine.Navigation;

namespace Client.Navigation;

/// <summary>Ways over the navigation meshes of scenes that have some. Areas are bits, -1 all of them.</summary>
public static class PF_NavMesh {
    const int NoPath = 2, NoArea = 2, MostTries = 10;
    const float FirstReach = 5, SameHeight = 0.001f, Farthest = 2560;

    static readonly List<Vector3> m_kNavMeshPath = [];
    static LuaArrAccess? m_kLuaArrAccess;

    /// <summary>It answers. So it does by itself while there is a mesh.</summary>
    public static bool enabled;

    public static void SetEnable(bool enable) => enabled = enable;

    /// <summary>How many corners, then x, y and z of each.</summary>
    public static void SetLuaHostArr(LuaArrAccess luaArrAccess) => m_kLuaArrAccess = luaArrAccess;

    internal static void ForgetScripts() => m_kLuaArrAccess = null;

    /// <summary>Writes the corners of a way: 0 all of it, 1 as near as one gets, 2 none.</summary>
    public static int CalculatePath(Vector3 source, Vector3 target, int areaMask) {
        int status = CanMoveTo(source, target, areaMask), count = status == NoPath ? 0 : m_kNavMeshPath.Count;
        if (m_kLuaArrAccess is not { } array) return status;
        for (int i = 0; i < count; i++) for (int axis = 0; axis < 3; axis++) array.SetDouble(3 * i + 2 + axis, m_kNavMeshPath[i][axis]);
        array.SetInt(1, count);
        return status;
    }

    /// <summary>Whether there is a way, as <see cref="CalculatePath"/> tells it; writes no path.</summary>
    public static int CanMoveTo(Vector3 source, Vector3 target, int areaMask) =>
        !enabled ? NoPath : NavigationSurface.FindPath(source, target, m_kNavMeshPath, areaMask) switch {
        PathStatus.Complete => 0,
        PathStatus.Partial => 1,
        _ => NoPath
    };

    public static bool IsPointValid(Vector3 pos, int areaMask, float epsilon, out int resultAreaMask) {
        resultAreaMask = NoArea;
        return enabled && NavigationSurface.Nearest(pos, epsilon, out _, out resultAreaMask, areaMask);
    }

    /// <summary>The height of the mesh at a place, looked for up and down from a height.</summary>
    public static bool IsWalkablePos2D(float posX, float posZ, float yCenter, float yRange, int areaMask, out float resultY, float xzTolerance) {
        resultY = yCenter;
        if (!(xzTolerance > 0)) throw new ArgumentOutOfRangeException(nameof(xzTolerance), xzTolerance, "It must be above 0");
        if (!enabled) return false;
        xzTolerance = Math.Max(xzTolerance, SameHeight);                // finer steps would never get there
        for (float away = 0; away <= Math.Min(yRange, Farthest); away += 2 * xzTolerance)
            if (Hits(yCenter - away, out resultY) || away >= SameHeight && Hits(yCenter + away, out resultY)) return true;
        resultY = yCenter;
        return false;

        bool Hits(float y, out float found) {
            bool isHit = NavigationSurface.Nearest(new(posX, y, posZ), xzTolerance, out var hit, out _, areaMask)
                && new Vector2(hit.X - posX, hit.Z - posZ).Length() < xzTolerance;
            found = hit.Y;
            return isHit;
        }
    }

    /// <summary>The nearest place on a mesh, up to 2,560 m away.</summary>
    public static bool GetNearestValidPos(Vector3 pos, int areaMask, out float x, out float y, out float z, out int resultAreaMask) {
        resultAreaMask = NoArea;
        bool isFound = false;
        float reach = FirstReach;
        for (int i = 0; i < MostTries && enabled && !isFound; i++, reach *= 2)
            if (NavigationSurface.Nearest(pos, reach, out var hit, out int area, areaMask)) (isFound, pos, resultAreaMask) = (true, hit, area);
        (x, y, z) = (pos.X, pos.Y, pos.Z);
        return isFound;
    }
}
