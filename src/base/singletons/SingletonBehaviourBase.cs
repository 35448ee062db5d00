using Engine;
using Engine.Scenes;

namespace Client.Base;

/// <summary>A component of which only the first stays: later ones are destroyed with their objects.</summary>
public abstract class SingletonBehaviourBase<T> : Component where T : SingletonBehaviourBase<T> {
    public static T? Instance { get; set; }

    protected override void OnCreated() {
        if (Instance.Alive() && Instance != this) {
            SceneObject.Destroy();
            return;
        }
        Instance = (T)this;
        SceneObject.Scene = Scene.Persistent;
    }
}
