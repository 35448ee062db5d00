using System.Numerics;
using Client.Scripts;
using Engine.Graphics;
using Engine.Inputs;
using Engine.UI;
using static Client.Scripts.Lua;

namespace Client.Game;

// The user interface.
public sealed unsafe partial class LA_CustomPInvokeCalls {
    static UIRect Rect(nint s) => Object<UIRect>(s, 1);
    static Vector2 Two(nint s, int first) => new(Number(s, first), Number(s, first + 1));

    static int SetSizeDelta(nint s) { Rect(s).SizeDelta = Two(s, 2); return 2; }
    static int GetSizeDelta(nint s) => Give(s, Rect(s).SizeDelta);
    static int GetRectSize(nint s) => Give(s, Rect(s).Size);
    static int SetAnchoredPosition(nint s) { Rect(s).AnchoredPosition = Two(s, 2); return 2; }
    static int GetAnchoredPosition(nint s) => Give(s, Rect(s).AnchoredPosition);
    static int GetPivot(nint s) => Give(s, Rect(s).Pivot);

    static int GetMousePosition(nint s) => Give(s, new Vector3(Input.MousePosition, 0));
    static int GetPointerPosition(nint s) => Give(s, Object<PointerEvent>(s, 1).Position);

    /// <summary>Whether the view ray meets the rectangle's plane, and where. No camera means an overlay.</summary>
    static int ScreenToRect(nint s) {
        var point = Rect(s).FromScreen(Two(s, 2), lua_type(s, 5) <= Nil ? null : Object<Camera>(s, 5));
        lua_pushboolean(s, point != null ? 1 : 0);
        return 1 + Give(s, point ?? default);
    }

    /// <summary>A place in the world to where the UI shows it, as seen from an element of the UI.</summary>
    static int WorldToUI(nint s) {
        var seen = Object<Camera>(s, 1).WorldToViewport(Three(s, 4));
        return Give(s, At(s, 3).ToLocal(Object<Camera>(s, 2).ViewportToWorld(seen)));
    }
}
