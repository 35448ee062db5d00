using System.Numerics;
using Engine;
using Engine.Scenes;
using Engine.UI;

namespace Client.UI;

/// <summary>On phones its element is a quarter larger and fills the middle of its parent. Elsewhere it lies as its author has put it.</summary>
public sealed class UISmallCanvasContent : Component, IUIModeSwitchable, IUIModeSwitchApplyResult {
    readonly record struct Layout(Vector2 AnchorMin, Vector2 AnchorMax, Vector2 SizeDelta, Vector2 AnchoredPosition, Vector3 Scale);

    static readonly Layout mobile = new(new(0.1f), new(0.9f), default, default, new(1.25f, 1.25f, 1));

    int m_DrivingSuspensions;
    Layout? authored;                                   // while it lies as on phones
    GameOperatingMode m_LastRequested = GameOperatingMode.PCMode;

    /// <inheritdoc/>
    public void ApplyMode(GameOperatingMode mode) => ApplyModeWithResult(mode);

    /// <inheritdoc/>
    public EngineObject[] GetUndoTargets() => Transform is UIRect rect ? [rect] : [];

    /// <inheritdoc/>
    public UISwitchApplyResult ApplyModeWithResult(GameOperatingMode mode) {
        if (mode is not (GameOperatingMode.MobileMode or GameOperatingMode.PCMode))
            return new(UISwitchApplyStatus.NotApplicable, 0, UISwitchFailureCode.InvalidState);
        m_LastRequested = mode;
        int index = mode == GameOperatingMode.MobileMode ? 1 : 0;
        if (Transform is not UIRect rect) return UISwitchApplyResult.Failed(index, UISwitchFailureCode.MissingTarget);
        if (m_DrivingSuspensions > 0) return new(UISwitchApplyStatus.Deferred, index, UISwitchFailureCode.None);
        try {
            if (index == 0) return new(StopDriving() ? UISwitchApplyStatus.Applied : UISwitchApplyStatus.Unchanged, 0, UISwitchFailureCode.None);
            authored ??= new(rect.AnchorMin, rect.AnchorMax, rect.SizeDelta, rect.AnchoredPosition, rect.LocalScale);
            Lay(rect, mobile);
            return new(UISwitchApplyStatus.Applied, 1, UISwitchFailureCode.None);
        } catch (Exception e) {
            Log.Warning($"[UISmallCanvasContent] {Name}: {e.Message}", this);
            return UISwitchApplyResult.Failed(index, UISwitchFailureCode.UnexpectedException);
        }
    }

    /// <summary>Puts it back as its author had it. False: it lies so already.</summary>
    public bool StopDriving() {
        if (authored is not { } before || Transform is not UIRect rect) return false;
        authored = null;
        Lay(rect, before);
        return true;
    }

    /// <summary>It lies as its author has put it until the result is disposed of, for those who change it.</summary>
    public DrivingSuspension SuspendDriving() {
        m_DrivingSuspensions++;
        StopDriving();
        return new(this);
    }

    /// <summary>While it is there, the mode doesn't move the element.</summary>
    public sealed class DrivingSuspension : IDisposable {
        UISmallCanvasContent? owner;

        internal DrivingSuspension(UISmallCanvasContent owner) => this.owner = owner;

        /// <inheritdoc/>
        public void Dispose() {
            var content = owner;
            owner = null;
            if (content != null && --content.m_DrivingSuspensions == 0 && content.EnabledInTree) content.ApplyModeWithResult(content.m_LastRequested);
        }
    }

    protected override void OnEnabled() => UIModeSwitchManager.Register(this);

    protected override void OnDisabled() {
        UIModeSwitchManager.Unregister(this);
        StopDriving();
    }

    protected override void OnParentChanged() { if (EnabledInTree) ApplyModeWithResult(UIModeSwitchManager.CurrentMode); }

    static void Lay(UIRect rect, in Layout layout) {
        rect.SetAnchors(layout.AnchorMin, layout.AnchorMax);
        (rect.SizeDelta, rect.AnchoredPosition, rect.LocalScale) = (layout.SizeDelta, layout.AnchoredPosition, layout.Scale);
    }
}
