using System.Numerics;
using Engine.Graphics;
using Engine.Maths;

namespace Client.Hud;

/// <summary>How one picture sees what hovers over the world. Jobs read a copy of it.</summary>
public struct DrawView {
    /// <summary>What lies a little outside the picture still reaches into it.</summary>
    const float Margin = 1.2f;

    static int last;

    /// <summary>Differs from that of every other picture.</summary>
    public int Number;
    public Matrix4 MainCameraVP;
    public Vector2 HalfCanvasSize;
    public Vector3 MainCameraPos;
    public float GlobalScale, PlayerDistance;
    /// <summary>The least and the most that the distance changes the size.</summary>
    public Vector2 PlayerDistanceScaleClamp;

    public static DrawView Of(Camera eye, Vector2 canvasSize) => new() {
        Number = ++last, MainCameraVP = eye.Projection * eye.WorldToView, MainCameraPos = eye.Transform.Position, HalfCanvasSize = canvasSize * 0.5f,
        GlobalScale = HUDBaseHelper.ScaleNow(HUDBaseHelper.m_kHUDConfig?.HUDGlobalScale ?? 1), PlayerDistance = HUDBaseHelper.m_fPlayerDistance,
        PlayerDistanceScaleClamp = HUDBaseHelper.m_kHUDConfig?.HUDPlayerDistanceScaleClamp ?? Vector2.One
    };

    /// <summary>Whether what stands at a point can be in the picture.</summary>
    public readonly bool Sees(Vector3 point) {
        var clip = MainCameraVP * new Vector4(point, 1);
        float most = clip.W * Margin;
        return clip.W == 0 || Math.Abs(clip.X) <= most && Math.Abs(clip.Y) <= most && Math.Abs(clip.Z) <= most;     // behind the eye nothing is
    }

    /// <summary>Where a point lies on the canvas, from its middle.</summary>
    public readonly Vector2 ToCanvas(Vector3 point) {
        var clip = MainCameraVP * new Vector4(point, 1);
        return clip.W != 0 ? HalfCanvasSize * new Vector2(clip.X, clip.Y) / clip.W : default;
    }

    /// <summary>How large a unit is at a point.</summary>
    public readonly float ScaleAt(Vector3 point) {
        if (PlayerDistance == 0) return GlobalScale;
        float near = PlayerDistance / Vector3.Distance(MainCameraPos, point);
        return GlobalScale * (near < PlayerDistanceScaleClamp.X ? PlayerDistanceScaleClamp.X : Math.Min(near, PlayerDistanceScaleClamp.Y));
    }
}
