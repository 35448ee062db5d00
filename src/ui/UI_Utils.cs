using System.Numerics;
using Client.Stage;
using Engine;
using Engine.Graphics;
using Engine.Inputs;
using Engine.Maths;
using Engine.Scenes;
using Engine.UI;

namespace Client.UI;

/// <summary>What scripts ask of the interface now and then.</summary>
public static class UI_Utils {
    static readonly List<PointerHit> hits = [];
    static readonly Vector3[] corners = new Vector3[4];

    /// <summary>Frees all memory that nobody uses, and waits for it.</summary>
    public static void CsCollect() {
        GC.Collect();
        GC.WaitForPendingFinalizers();
    }

    /// <summary>Whether the mouse is over something of the interface.</summary>
    public static bool IsPointerOverUIObject() => Pointer.Cast(Input.MousePosition, hits).Count > 0;

    /// <summary>The point one unit before the camera of the interface, at a point of the screen.</summary>
    public static Vector3 Screen2UIPos(Vector3 kPosition) =>
        LC_WorldManager.Instance.m_kUICamera is { } camera ? camera.ScreenToWorld(kPosition with { Z = 1 }) : kPosition with { Z = 0 };

    /// <summary>The mouse, in pixels.</summary>
    public static Vector2 GetCurMousePos() => Input.MousePosition;

    /// <summary>A point of the screen in the space of an element; false when it doesn't meet its plane.</summary>
    public static bool ScreenPointToLocalPointInRectangle(UIRect rect, Vector3 screenPoint, Camera? cam, out Vector2 localPoint) {
        var at = rect.FromScreen(new(screenPoint.X, screenPoint.Y), cam);
        localPoint = at ?? default;
        return at != null;
    }

    /// <summary>The box round everything from an element down, in the space of another one.</summary>
    public static Bounds CalculateRelativeRectTransformBounds(UIRect root, Transform child) => root.BoundsOf(child);

    /// <summary>Whether everything from an object down can become grey.</summary>
    public static void SetIsOpenFulness(SceneObject? obj, bool value) {
        if (!obj.Alive()) return;
        foreach (var graphic in obj.GetAllBelow<Graphic>(true)) if (graphic is Label or Image or RawImage) graphic.m_IsOpenColorFulness = value;
    }

    /// <summary>How colourful everything from an object down is, 1 to 0 for grey.</summary>
    public static void SetColorFulness(SceneObject? obj, float value) => UIContainer.setColorFulness(obj, value);

    /// <summary>Whether figures are dark where no light sees them.</summary>
    public static void SetLightDepthState(bool isOpen) {
        if (RD_LightDepthManager.Instance is not { } manager) return;
        if (isOpen) manager.OpenLightDepth(); else manager.CloseLightDepth();
    }

    /// <summary>Both cameras draw for themselves.</summary>
    public static void CameraAddStack(Transform? camera, Transform? addCamera) {
        if (!camera.Alive() || camera.SceneObject.Get<Camera>() is not { } first) return;
        if (!addCamera.Alive() || addCamera.SceneObject.Get<Camera>() is not { } second) return;
        foreach (var one in (ReadOnlySpan<Camera>)[first, second]) if (one.IsOverlay) one.Clear = CameraClear.Sky;
    }

    /// <summary>Whether a scroll view shows the whole of an element, give or take so many units.</summary>
    public static bool IsFullyVisibleInScrollRect(UIRect? target, Transform? scrollRectTrans, float delta = 1) {
        if (!target.Alive() || !scrollRectTrans.Alive() || scrollRectTrans.SceneObject.Get<ScrollView>()?.Viewport is not { } view) return false;
        var area = view.Area;
        target.GetCorners(corners);
        foreach (var corner in corners) {
            var at = view.ToLocal(corner);
            if (at.X < area.X - delta || at.X > area.XMax + delta || at.Y < area.Y - delta || at.Y > area.YMax + delta) return false;
        }
        return true;
    }

    // ---- links that are clicked with the right button ----

    /// <summary>Calls with the place in pixels, what the link leads to, and its text.</summary>
    public static void AddLinkRightClickListener(Label? text, Action<float, float, string, string>? callback) {
        RemoveLinkRightClickListener(text, callback);   // nobody hears of it twice
        if (text.Alive()) text.LinkRightClicked += callback;
    }

    /// <summary>Doesn't call any more.</summary>
    public static void RemoveLinkRightClickListener(Label? text, Action<float, float, string, string>? callback) {
        if (text.Alive()) text.LinkRightClicked -= callback;
    }

    /// <summary>Calls nobody any more.</summary>
    public static void RemoveAllLinkRightClickListeners(Label? text) { if (text.Alive()) text.LinkRightClicked = null; }
}
