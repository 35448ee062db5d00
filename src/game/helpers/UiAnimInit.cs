using Engine.Scenes;

namespace Client.Game;

/// <summary>While it is enabled, the game measures itself.</summary>
public sealed class UiAnimInit : Component {
    protected override void OnEnabled() => UT_Utils.SetProfilerOpen(true);
    protected override void OnDisabled() => UT_Utils.SetProfilerOpen(false);
}
