using System.Numerics;
using Engine;
using Engine.Scenes;
using Engine.UI;

namespace Client.UI;

/// <summary>What elements that mind the notch of a phone have in common: they look again whenever the screen changes.</summary>
public abstract partial class ScreenEdges : Component {
    /// <summary>Units at the left and the right that something may hide; as wide as the notch, where there is one.</summary>
    [Stored] public float safeX;
    /// <summary>Units at the bottom.</summary>
    [Stored] public float safeBottom;

    /// <summary>Others who stand in it can follow now.</summary>
    internal event Action? Applied;

    protected override void OnEnabled() {
        Screen.Changed += InitSetSafeArea;
        InitSetSafeArea();
    }

    protected override void OnDisabled() => Screen.Changed -= InitSetSafeArea;

    /// <summary>Looks at the screen and takes its place.</summary>
    public void InitSetSafeArea() {
        ApplySafeArea();
        Applied.Tell();
    }

    /// <summary>Takes its place.</summary>
    public abstract void ApplySafeArea();

    /// <summary>The notch, in units of the canvas.</summary>
    protected void ReadNotch(bool bottomToo = false) {
        float scale = SceneObject.GetAbove<Canvas>(true)?.Scale is > 0 and var s ? s : 1;
        if (Screen.SafeArea.X > 0) safeX = Screen.SafeArea.X / scale;
        if (bottomToo && Screen.SafeArea.Y > 0) safeBottom = Screen.SafeArea.Y / scale;
    }

    /// <summary>Moves the two corners away from their anchors.</summary>
    protected void SetCorners(float left, float bottom, float right, float top) {
        if (Transform is UIRect rect) (rect.CornerMin, rect.CornerMax) = (new Vector2(left, bottom), new Vector2(right, top));
    }
}
