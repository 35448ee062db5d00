using System.Numerics;
using Client.Base;
using Engine;
using Engine.Collisions;
using Engine.Graphics;
using Engine.Maths;
using Engine.Scenes;
using Game.Collider;

namespace Client.Stage;

/// <summary>What lies before the camera, and how something stands on a surface and walks along it.</summary>
public static class PS_Physics {
    const int m_iRaycastHitCount = 2;

    static readonly List<CastHit> m_kRaycastHitResults = new(m_iRaycastHitCount);
    static readonly Vector3[] m_kRaycastDirections = [Vector3.UnitY, -Vector3.UnitY, Vector3.UnitZ, -Vector3.UnitZ, Vector3.UnitX, -Vector3.UnitX];

    /// <summary>Seconds until somebody who walks onto another slope stands upright there.</summary>
    public static float moveOnSurfaceUpDampTime = 2;

    /// <summary>The ground that the camera sees behind a point half a metre above somebody.</summary>
    public static bool CamerCenterRayCast(Camera camera, Transform kLockTarget, float fDistance, out CastHit hit) {
        var above = kLockTarget.Position + new Vector3(0, 0.5f, 0);
        return Physics.RayCast(camera.ViewportRay(Flat(camera.WorldToViewport(above))), out hit, fDistance, UT_Layer.MASK_GROUND);
    }

    /// <summary>The ground at a point of the picture, whose sides are 1 long.</summary>
    public static bool CamerCenterRayCast(Camera camera, Vector3 kViewPoint, float fDistance, out CastHit hit) =>
        Physics.RayCast(camera.ViewportRay(Flat(kViewPoint)), out hit, fDistance, UT_Layer.MASK_GROUND);

    /// <summary>Who or what is in the middle of the picture, with his number; 0 for things. "unitOnly" passes those by.</summary>
    public static bool CameraCenterRayCastLua(
        Camera camera, float maxDistance, int layerMask, bool unitOnly,
        out long hitUUID, out float hitPosX, out float hitPosY, out float hitPosZ, long ignoreUUID = 0) {
        (hitUUID, hitPosX, hitPosY, hitPosZ) = (0, 0, 0, 0);
        Physics.RayCastAll(camera.ViewportRay(new(0.5f, 0.5f)), maxDistance, layerMask, most: m_iRaycastHitCount, into: m_kRaycastHitResults);
        foreach (var hit in m_kRaycastHitResults) {
            var unit = CP_ColliderBase.GetColliderBase(hit.Collider!);
            if (unit == null ? unitOnly : unit.m_iUUID == ignoreUUID) continue;
            (hitUUID, hitPosX, hitPosY, hitPosZ) = (unit?.m_iUUID ?? 0, hit.Point.X, hit.Point.Y, hit.Point.Z);
            return true;
        }
        return false;
    }

    /// <summary>One step along a surface, whose up the walker takes over bit by bit; false, and no step, where it ends.</summary>
    public static bool MoveOnSurface(Vector3 curPos, Vector3 curUp, Vector3 nextPos, float rayDistance, int layerMask,
        out float finalPosX, out float finalPosY, out float finalPosZ, out float finalRotX, out float finalRotY, out float finalRotZ, out float finalRotW) {
        var (position, up, way) = (curPos, curUp, nextPos - curPos);
        bool isOn = Physics.RayCast(new(nextPos + curUp * (rayDistance * 0.5f), -curUp), out var hit, rayDistance, layerMask);
        if (isOn) {
            position = hit.Point;
            up = Calc.Slerp(curUp, hit.Normal, UT_Math.Damp(1, moveOnSurfaceUpDampTime, Time.Delta)).Normalized();
            way = hit.Point - curPos;
            way -= up * Vector3.Dot(way, up);
        }
        Give(position, Standing(up, way.Normalized()), out finalPosX, out finalPosY, out finalPosZ, out finalRotX, out finalRotY, out finalRotZ, out finalRotW);
        return isOn;
    }

    /// <summary>Puts something on the nearest surface around it, looking farther and farther.</summary>
    public static bool SetPosOnSurface(Vector3 pos, Vector3 forward, float rayDistance, int layerMask,
        out float finalPosX, out float finalPosY, out float finalPosZ, out float finalRotX, out float finalRotY, out float finalRotZ, out float finalRotW) {
        for (int pass = 0; pass < 5; pass++, rayDistance *= 2)
            foreach (var way in m_kRaycastDirections) {
                if (!Physics.RayCast(new(pos - way * (rayDistance * 0.5f), way), out var hit, rayDistance, layerMask)) continue;
                Give(
                    hit.Point, Standing(hit.Normal, forward), out finalPosX, out finalPosY, out finalPosZ,
                    out finalRotX, out finalRotY, out finalRotZ, out finalRotW);
                return true;
            }
        Give(default, default, out finalPosX, out finalPosY, out finalPosZ, out finalRotX, out finalRotY, out finalRotZ, out finalRotW);
        return false;
    }

    static Quaternion Standing(Vector3 up, Vector3 forward) {
        var right = Vector3.Cross(up, forward).Normalized();
        return Quaternion.Look(Vector3.Cross(right, up).Normalized(), up);
    }

    static void Give(Vector3 p, Quaternion r, out float px, out float py, out float pz, out float rx, out float ry, out float rz, out float rw) =>
        (px, py, pz, rx, ry, rz, rw) = (p.X, p.Y, p.Z, r.X, r.Y, r.Z, r.W);

    static Vector2 Flat(Vector3 viewPoint) => new(viewPoint.X, viewPoint.Y);
}
