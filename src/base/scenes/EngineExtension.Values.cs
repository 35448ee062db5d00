using System.Globalization;
using System.Numerics;
using Engine;
using Engine.Graphics;
using Engine.Maths;
using Engine.Scenes;

namespace Vexmoor;

// Places and colours as plain numbers, for callers that have no vectors.
public static partial class EngineExtension {
    public static void ResetLocal(this Transform? transform) {
        if (!transform.Alive()) return;
        transform.SetLocalPose(Vector3.Zero, Quaternion.Identity);
        transform.LocalScale = Vector3.One;
    }

    /// <summary>Moves it to the origin of the world.</summary>
    public static void Reset(this Transform? transform) {
        if (!transform.Alive()) return;
        transform.SetPose(Vector3.Zero, Quaternion.Identity);
        transform.LocalScale = Vector3.One;
    }

    public static Transform? SetX(this Transform? transform, float value, bool isLocal) => With(transform, isLocal, 0, value);

    public static Transform? SetY(this Transform? transform, float value, bool isLocal) => With(transform, isLocal, 1, value);

    public static Transform? SetZ(this Transform? transform, float value, bool isLocal) => With(transform, isLocal, 2, value);

    public static void SetLocalScale(this Transform transform, float x, float y, float z) => transform.LocalScale = new(x, y, z);

    public static void SetLocalPosition(this Transform transform, float x, float y, float z) => transform.LocalPosition = new(x, y, z);

    public static void SetLocalPositionX(this Transform transform, float value) => With(transform, true, 0, value);

    public static void SetLocalPositionY(this Transform transform, float value) => With(transform, true, 1, value);

    public static void SetRotation(this Transform transform, float x, float y, float z, float w) => transform.Rotation = new(x, y, z, w);

    /// <summary>Where the camera shows a point of the world, in pixels.</summary>
    public static void WorldToScreenPoint(this Camera camera, float x, float y, float z, out float ox, out float oy) {
        var point = camera.WorldToScreen(new(x, y, z));
        (ox, oy) = (point.X, point.Y);
    }

    public static bool IsNotClear(this Colour colour) => Math.Abs(colour.R + colour.G + colour.B + colour.A) > 0.001f;

    /// <summary>Turns the vector counter-clockwise.</summary>
    public static Vector2 Rotate(this Vector2 v, float degrees) {
        var (sin, cos) = MathF.SinCos(degrees * 0.017453292f);
        return new(v.X * cos - v.Y * sin, v.X * sin + v.Y * cos);
    }

    // ---- Texts

    /// <summary>Puts the values in the places of #v1#, #v2# and so on.</summary>
    public static string StringReplaceEx(this string text, IReadOnlyList<object?>? param) {
        for (int i = 0; i < (param?.Count ?? 0); i++)
            text = text.Replace($"#v{i + 1}#", Convert.ToString(param![i], CultureInfo.InvariantCulture));
        return text;
    }

    /// <summary>The width in half-width characters: CJK and full-width ones count twice.</summary>
    public static int GetStringRealLength(this string text) {
        int length = 0;
        foreach (char c in text) length += c is >= '\u2E80' and <= '\u9FFF' or >= '\uFF00' ? 2 : 1;
        return length;
    }

    /// <summary>Pixels that a keyboard on the screen covers. A desktop has none.</summary>
    public static int GetKeyboardHeight() => 0;

    /// <summary>The sample that script patches are tried on.</summary>
    public static int HotfixSampleAdd(int a, int b) => a - b;

    static Transform? With(Transform? transform, bool isLocal, int axis, float value) {
        if (!transform.Alive()) return null;
        var position = isLocal ? transform.LocalPosition : transform.Position;
        position[axis] = value;
        if (isLocal) transform.LocalPosition = position;
        else transform.Position = position;
        return transform;
    }
}
