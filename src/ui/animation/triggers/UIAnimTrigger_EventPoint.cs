using Engine;
using Engine.Scenes;
using static UIAnimation.UIAnimationExternalDependency;

namespace Client.UI;

/// <summary>Tells the scripts that a moment has come.</summary>
public sealed partial class UIAnimTrigger_EventPoint : UIAnimTrigger_Base {
    /// <summary>Seconds after the start of the trigger.</summary>
    public double time;
    public string name = "";
    /// <summary>The number that the scripts know it by.</summary>
    public int hash;
    /// <summary>Told with it; none: the object of the trigger.</summary>
    public SceneObject? currentObject;

    float lastTime;

    public override void Init(SceneObject owner) {
        base.Init(owner);
        currentObject ??= owner;
    }
    public override void Play() => PlayAfter((float)time);
    public override void PlayNow() => PostAnimEvent.Tell(hash, name, currentObject);

    /// <summary>Tells it each time that the moment passes it, in either direction.</summary>
    public override void Simulate(float fTime) {
        float before = lastTime;
        lastTime = fTime;
        if (time > before && time <= fTime || time > fTime && time <= before) PlayNow();
    }
}
