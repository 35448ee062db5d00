using Engine;
using Engine.Scenes;
using UIAnimation;

namespace Client.UI;

/// <summary>The animations of an element, by what sets them off: that it appears, a click, a list that shows it, or whoever asks.</summary>
public sealed partial class UIAnimationCommonTrigger : Component, IRenewed {
    enum Work { Play, Reset, Finish, Simulate }

    static readonly Stack<List<CommonTriggerType>> typeLists = [];

    readonly List<Transform> parentTransforms = [];     // the nearest first, as they were when last looked at
    UIAnimationEnableController? enableController, toldController;
    bool isInit;

    /// <summary>When the element disappears, all goes back to its beginning.</summary>
    [Stored] public bool IsResetAnim;
    /// <summary>A place for scripts.</summary>
    [Stored] public float CutOffTime = 5;
    /// <summary>In the order in which they play.</summary>
    [Stored] public List<UIAnimTrigger> TriggerList = [];
    /// <summary>It heeds the <see cref="UIAnimationEnableController"/> of its window.</summary>
    [Stored] public bool IsControllerControl;

    /// <summary>Plays what belongs to a kind of trigger, from the beginning.</summary>
    public void PlayAll(CommonTriggerType triggerType) => Measure(triggerType, Work.Play);
    /// <summary>Puts it back to the beginning.</summary>
    public void ResetAll(CommonTriggerType triggerType) => Measure(triggerType, Work.Reset);
    /// <summary>Puts it to its end.</summary>
    public void FinishAll(CommonTriggerType triggerType) => Measure(triggerType, Work.Finish);
    /// <summary>Shows it as it is so many seconds after the start.</summary>
    public void SimulateAll(CommonTriggerType triggerType, float fTime) => Request(triggerType, Work.Simulate, fTime);

    /// <summary>What plays when the element appears.</summary>
    public void PlayEnableAnims() => PlayAll(CommonTriggerType.OnEnable);
    /// <summary>What plays when it appears for the first time since its window did.</summary>
    public void PlayEnableOnceAnims() { if (CheckEnableOnce()) PlayAll(CommonTriggerType.OnEnableOnce); }

    /// <summary>Tells all triggers whose they are.</summary>
    public void InitAllTrigger() {
        isInit = true;
        foreach (var trigger in TriggerList) trigger.Init(SceneObject);
    }

    /// <summary>Puts everything back to the beginning.</summary>
    public void ResetAllTrigger() { for (int i = 0; i < TriggerList.Count; i++) TriggerList[i].Reset(); }
    /// <summary>Nothing that waits comes any more.</summary>
    public void ClearAllTrigger() { for (int i = 0; i < TriggerList.Count; i++) TriggerList[i].Clear(); }

    void Measure(CommonTriggerType triggerType, Work work) {
        PerformanceMonitor.StartProfiling();
        try { Request(triggerType, work); } finally { PerformanceMonitor.EndProfiling(); }
    }

    void Request(CommonTriggerType triggerType, Work work, float time = 0) {
        if (!isInit) InitAllTrigger();
        var types = GetEnableTypeList(triggerType);
        bool endsWhenHidden = work == Work.Play && EnabledInTree;       // a trigger may close its own window
        for (int i = 0; i < TriggerList.Count && this.Alive() && (EnabledInTree || !endsWhenHidden); i++) {
            var trigger = TriggerList[i];
            if (!types.Contains(trigger.triggerType)) continue;
            switch (work) {
                case Work.Play: trigger.Play(); break;
                case Work.Reset: trigger.Reset(); break;
                case Work.Finish: trigger.Finish(); break;
                case Work.Simulate: trigger.Simulate(time); break;
            }
        }
        typeLists.Push(types);
    }

    /// <summary>The kinds of triggers that play when one is asked for: none when the window bars it.</summary>
    public List<CommonTriggerType> GetEnableTypeList(CommonTriggerType triggerType) {
        if (!typeLists.TryPop(out var types)) types = [];
        types.Clear();
        if (enableController.Alive()) {
            if (enableController.typeDisableController.Contains(triggerType)) return types;
            if (triggerType == CommonTriggerType.OnController) types.AddRange(enableController.typeExtraController);
        }
        types.Add(triggerType);
        return types;
    }

    /// <summary>Whether there is anything that plays once, and may play now.</summary>
    public bool CheckEnableOnce() =>
        TriggerList.Exists(static trigger => trigger.triggerType == CommonTriggerType.OnEnableOnce)
            && (!enableController.Alive() || enableController.TryPlayAnim(Name));

    // ---- the window above ----

    /// <summary>Looks for its window anew when something above it has changed.</summary>
    public void CheckParentChange() {
        int i = 0;
        var at = Transform.Parent;
        while (at != null && i < parentTransforms.Count && parentTransforms[i] == at) (at, i) = (at.Parent, i + 1);
        if (at == null && i == parentTransforms.Count) return;
        parentTransforms.Clear();
        for (at = Transform.Parent; at != null; at = at.Parent) parentTransforms.Add(at);
        GetController();
    }

    /// <summary>Finds its window, and plays what belongs to coming into another one.</summary>
    public void GetController() {
        var before = toldController;
        toldController = enableController = FindController();
        if (toldController != null && toldController != before) PlayAll(CommonTriggerType.OnController);
    }

    UIAnimationEnableController? FindController() => SceneObject.GetAbove<UIAnimationEnableController>(includeInactive: true);

    void IRenewed.Renew() {
        foreach (var trigger in TriggerList) trigger.Renew();
        isInit = false;                                 // what they are told is stored, and goes
        enableController = toldController = null;
        parentTransforms.Clear();
        StartAgain();
    }

    /// <inheritdoc/>
    protected override void OnCreated() => InitAllTrigger();

    /// <inheritdoc/>
    protected override void OnEnabled() {
        if (IsControllerControl && Transform.Parent != null) enableController = FindController();
        PlayEnableAnims();
        if (EnabledInTree) PlayEnableOnceAnims();
        for (int i = 0; i < TriggerList.Count && EnabledInTree; i++) TriggerList[i].Show();
    }

    /// <inheritdoc/>
    protected override void OnStart() => PlayAll(CommonTriggerType.OnStart);

    /// <inheritdoc/>
    protected override void OnUpdate() { if (IsControllerControl) CheckParentChange(); }

    /// <inheritdoc/>
    protected override void OnDisabled() {
        for (int i = 0; i < TriggerList.Count; i++) if (IsResetAnim) TriggerList[i].Hide(); else TriggerList[i].Leave();
    }

    /// <inheritdoc/>
    protected override void OnDestroyed() => ClearAllTrigger();
}
