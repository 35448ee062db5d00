using Engine;
using Engine.Assets;
using Engine.Scenes;
using UIAnimation;
using static UIAnimation.UIAnimationExternalDependency;

namespace Client.UI;

/// <summary>Shows an effect of particles: an object of the panel, or a template that is loaded when it first plays.</summary>
public sealed partial class UIAnimTrigger_FxObject : UIAnimTrigger_Base {
    public string showName = "FxObject";
    public EngineObject? fxObject;
    public string fxObjectName = "";
    /// <summary>The effect hangs below it; none: below the object of the trigger.</summary>
    public SceneObject? parentObject;

    SceneObject? fxObjectInstance;
    UIParticle? uiParticle;
    int handleId;
    bool isPlaying, isLoading;

    SceneObject? Source => !fxObject.Alive() ? null : fxObject is ObjectTemplate template ? template.Root : fxObject as SceneObject;
    bool HasAll => Source != null && parentObject.Alive();
    static bool IsTooMuch => GetEffectQualityLevel() == EffectQualityLevel.Low;

    public override float length => uiParticle.Alive() ? uiParticle.GetMaxParticleDuration() : 0;

    public override void Init(SceneObject owner) {
        base.Init(owner);
        parentObject ??= owner;
        if (isDriven) OnDriven(true);                   // before it knew where to show it
    }

    public override void Play() {
        if (!IsTooMuch && HasAll && !fxObjectInstance.Alive() && !isLoading) Load();
        base.Play();
    }

    void Load() {
        if (Source!.Transform.Parent != null) { UseSceneObject(); return; }
        isLoading = true;
        DynamicLoad.Tell(Source, InitFxObject, parentObject!.Transform);
    }

    void UseSceneObject() {
        fxObjectInstance = Source!;
        if (fxObjectInstance.Transform.Parent != parentObject!.Transform) fxObjectInstance.Transform.SetParent(parentObject.Transform, keepWorldPose: false);
        uiParticle = fxObjectInstance.Get<UIParticle>();
        ResetAnim();                                    // like one that was loaded, it isn't seen until its turn
    }

    /// <summary>The effect has come.</summary>
    public void InitFxObject(SceneObject instance, int handle) {
        if (!isLoading) { DynamicDestroy.Tell(handle); return; }             // its panel has gone meanwhile
        (fxObjectInstance, handleId, isLoading) = (instance, handle, false);
        uiParticle = instance.GetAndAddComponent<UIParticle>();
        if (isPlaying) { StartPlay(); return; }
        ResetAnim();
        instance.Active = isDriven;
    }

    public override void PlayNow() {
        if (IsTooMuch || !HasAll) return;
        isPlaying = true;
        if (fxObjectInstance.Alive()) StartPlay();
    }

    /// <summary>Shows the effect and lets it run.</summary>
    public void StartPlay() {
        if (IsTooMuch || !fxObjectInstance.Alive()) return;
        fxObjectInstance.Active = true;
        if (uiParticle.Alive()) uiParticle.Play();
    }

    private protected override void ResetAnim() {
        if (uiParticle.Alive()) uiParticle.Stop();
        if (fxObjectInstance.Alive()) fxObjectInstance.Active = false;
        isPlaying = false;
    }

    private protected override void FinishAnim() => ResetAnim();

    public override void Simulate(float fTime) {
        if (fTime < delay || !fxObjectInstance.Alive()) return;
        uiParticle = fxObjectInstance.GetAndAddComponent<UIParticle>();
        uiParticle.Simulate(fTime - delay);
    }

    public override void OnDriven(bool isDriven) {
        base.OnDriven(isDriven);
        if (!HasAll) return;
        if (isDriven && !fxObjectInstance.Alive() && !isLoading) Load();
        if (!fxObjectInstance.Alive()) return;
        fxObjectInstance.Active = isDriven;
        uiParticle = fxObjectInstance.GetAndAddComponent<UIParticle>();
    }

    // Its emitters would begin by themselves when they are seen again. One without end does so rightly.
    internal override void Leave() {
        if (isPlaying && fxObjectInstance.Alive() && !fxObjectInstance.ActiveInTree && uiParticle is { IsEndless: false }) ResetAnim();
    }

    internal override void Renew() => Clear();

    public override void Clear() {
        base.Clear();
        (fxObjectInstance, uiParticle, isPlaying, isLoading) = (null, null, false, false);
        if (handleId == 0) return;
        DynamicDestroy.Tell(handleId);
        handleId = 0;
    }
}
