using System.Numerics;
using Client.Base;
using Engine;
using Engine.Cameras;
using Engine.Collisions;
using Engine.Graphics;
using Engine.Maths;
using Engine.Scenes;

namespace Client.Stage;

/// <summary>What scripts do with the camera of the player itself: which layers it sees, how wide, and how high the ground is below it.</summary>
public sealed partial class CA_MainCamera : Component, ITriggerReceiver {
    const float TerrainHeightMin = -50;
    const double ToRadians = 0.01745329238474369, ToDegreesTwice = 114.59156036376953;

    /// <summary>The cameras that move it.</summary>
    [Stored] public CA_VirtualCameraNode? m_VirtualCameraNode;
    /// <summary>What it sees, unless it is told otherwise.</summary>
    [Stored] public int DefaultLayerMask = CA_CameraLayer.EverythingLayer;

    /// <summary>The camera beside it.</summary>
    public Camera? m_MainCamera { get => field.Alive() ? field : field = SceneObject.Get<Camera>(); private set; }

    /// <summary>In how many trigger volumes it is.</summary>
    public int m_iUseOcclusionCount { get; private set; }

    // ---- layers ----

    public void Init() => ResetDefaultMask();

    public void ResetDefaultMask() { if (m_MainCamera is { } camera) camera.Layers = DefaultLayerMask; }

    public void OpenCameraMask(int layer) { if (m_MainCamera is { } camera) camera.Layers = camera.Layers.Bits | 1 << layer; }

    public void CloseCameraMask(int layer) { if (m_MainCamera is { } camera) camera.Layers = camera.Layers.Bits & ~(1 << layer); }

    /// <summary>Whether it doesn't see a layer.</summary>
    public bool IsEliminateLayer(int layer) => m_MainCamera is { } camera && (camera.Layers.Bits >> layer & 1) == 0;

    public bool IsEliminateRole() => IsEliminateLayer(CA_CameraLayer.RoleLayer);

    public void ResetDefaultBlend(BlendStyle style) { if (m_VirtualCameraNode.Alive()) m_VirtualCameraNode.ResetDefaultBlend(style); }

    // ---- what it sees ----

    /// <summary>For whom the camera has a collider and a body: within trigger volumes nothing is left out, whatever stands before it.</summary>
    public void OnTrigger(Collider own, Collider other, bool entered) {
        m_iUseOcclusionCount += entered ? 1 : -1;
        if (m_MainCamera is { } camera) camera.OcclusionCulling = !entered && m_iUseOcclusionCount <= 0;
    }

    /// <summary>From the angle across to that from bottom to top, both in degrees; the second number is width by height.</summary>
    public static double FovH2V(double H, double AR) => Math.Atan(Math.Tan(H * ToRadians / 2) / AR) * ToDegreesTwice;

    /// <summary>The other way round.</summary>
    public static double FovV2H(double V, double AR) => Math.Atan(Math.Tan(V * ToRadians / 2) * AR) * ToDegreesTwice;

    /// <summary>Where a line meets a level plane. A level line meets it nowhere, and stays where it is.</summary>
    public static Vector3 VectorPlaneIntersection(Vector3 startPoint, Vector3 Forward, double planeHeight) {
        var way = Forward.Length() < 1e-5f ? default : Vector3.Normalize(Forward);
        if (way.Y == 0) return startPoint;
        double t = (planeHeight - startPoint.Y) / way.Y;
        return new((float)(startPoint.X + way.X * t), (float)planeHeight, (float)(startPoint.Z + way.Z * t));
    }

    /// <summary>How high the ground lies below the camera, and a little more; far below everything where there is none.</summary>
    public float CastOcclusionRay(Transform? targetTransform) {
        if (!targetTransform.Alive()) return 0;
        float height = -1000;
        var from = Transform.Position + new Vector3(0, -TerrainHeightMin, 0);
        foreach (var hit in Physics.RayCastAll(new(from, -Vector3.UnitY), 200, UT_Layer.MASK_GROUND)) height = Math.Max(height, hit.Point.Y);
        return height + 0.3f;
    }

    /// <summary>Draws the edges of the view, and what it covers of the ground round a target.</summary>
    public void CastBoundingRay(Transform? targetTransform) {
        if (m_MainCamera is not { } camera || !targetTransform.Alive()) return;
        const float wide = 16f / 9;
        Vector3 from = Transform.Position, way = (targetTransform.Position - from).Normalized();
        float across = (float)Math.Tan(FovV2H(camera.FieldOfView, wide) * ToRadians / 2);
        Vector3 right = Transform.Right * across, up = Transform.Up * (across / wide);
        Span<Vector3> ways = [way - right + up, way + right + up, way + right - up, way - right - up];
        Span<Vector3> corners = stackalloc Vector3[4];
        for (int i = 0; i < 4; i++) {
            DebugDraw.Line(from, from + ways[i] * 100, Colour.White);
            corners[i] = VectorPlaneIntersection(from, ways[i], targetTransform.Position.Y - 1.68);
        }
        for (int i = 0; i < 4; i++) DebugDraw.Line(corners[i], corners[(i + 1) % 4], new(1, 0, 1));
    }
}
