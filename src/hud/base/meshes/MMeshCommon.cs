using System.Numerics;

namespace Client.Hud;

public static class MMeshCommon {
    /// <summary>The size of the canvas, whose middle is the origin. While it is nothing, only what touches the middle is inside.</summary>
    internal static Vector2 _safeArea;

    /// <summary>Whether a sprite at this place of the canvas can be seen.</summary>
    public static bool IsUIScreenInner(Vector3 pos, Vector2 halfSize) =>
        pos.X > -_safeArea.X * 0.5f && pos.X < _safeArea.X * 0.5f + halfSize.X && pos.Y > -_safeArea.Y * 0.5f && pos.Y < _safeArea.Y * 0.5f + halfSize.Y;
}
