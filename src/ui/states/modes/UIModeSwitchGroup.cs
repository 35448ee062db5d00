/*
 * Ties a switch group to the mode of the game. While enabled it is registered with
 * UIModeSwitchManager, which applies the present mode during registration and later ones through
 * ApplyModeWithResult. That method turns the mode into a state number, switches the group and
 * reports the outcome.
 */
using Engine;
using Engine.Scenes;

namespace Client.UI;

/// <summary>Switches a group by the mode of the game: state 0 is for mouse and keys, state 1 for phones.</summary>
public sealed partial class UIModeSwitchGroup : Component, IUIModeSwitchable, IUIModeSwitchApplyResult {
    [Stored("group")] UIGraphicSwitchGroup? _group;

    /// <summary>None: the one on its object.</summary>
    public UIGraphicSwitchGroup? Group => _group.Alive() ? _group : _group = SceneObject.Get<UIGraphicSwitchGroup>();

    /// <inheritdoc/>
    public void ApplyMode(GameOperatingMode mode) => ApplyModeWithResult(mode);

    /// <inheritdoc/>
    public EngineObject[] GetUndoTargets() => Group is { } group ? [group] : [];

    /// <inheritdoc/>
    public UISwitchApplyResult ApplyModeWithResult(GameOperatingMode mode) {
        if (mode is not (GameOperatingMode.MobileMode or GameOperatingMode.PCMode))
            return new(UISwitchApplyStatus.NotApplicable, 0, UISwitchFailureCode.InvalidState);
        int index = mode == GameOperatingMode.MobileMode ? 1 : 0;
        if (Group is not { } group) return UISwitchApplyResult.Failed(index, UISwitchFailureCode.MissingTarget);
        // Names are optional: without them the number isn't checked. With just one name, state 1
        // fails here and the group stays as it was.
        if (group.stateNames.Length > 0 && index >= group.stateNames.Length) return UISwitchApplyResult.Failed(index, UISwitchFailureCode.InvalidState);
        // What a member throws becomes a result that still carries the state number. Members
        // before it have already switched.
        try {
            group.GraphicSwitch(index);
            return new(UISwitchApplyStatus.Applied, index, UISwitchFailureCode.None);
        } catch (Exception e) {
            Log.Warning($"[UIModeSwitchGroup] {Name}: {e.Message}", this);
            return UISwitchApplyResult.Failed(index, UISwitchFailureCode.UnexpectedException);
        }
    }

    protected override void OnEnabled() => UIModeSwitchManager.Register(this);

    protected override void OnDisabled() => UIModeSwitchManager.Unregister(this);
}
