using Client.Base;
using Engine;
using Engine.Scenes;
using Engine.UI;

namespace Client.Hud;

/// <summary>Tells how two fingers move apart anywhere on the screen, to zoom a map.</summary>
public sealed partial class CP_UIMapScroll : Component {
    /// <summary>Gets the place in pixels of the screen, and how much farther apart the fingers are.</summary>
    public Action<float, float, float>? m_OnPinch { get; set; }

    protected override void OnEnabled() => Gestures.Pinched += OnPinch;
    protected override void OnDisabled() => Gestures.Pinched -= OnPinch;

    void OnPinch(Gesture gesture) => m_OnPinch.Tell(gesture.Position.X, gesture.Position.Y, gesture.Pinch);
}
