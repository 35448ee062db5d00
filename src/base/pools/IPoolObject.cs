namespace Vexmoor.Base;

/// <summary>
/// A component on a pooled scene object that wants to know when it is handed out, as new, and taken back. It switches its object on and off itself;
/// the first time it calls <see cref="Engine.Scenes.SceneObject.Settle"/> in between, before it sets anything up.
/// </summary>
public interface IPoolObject {
    void OnGetFromPool();

    void OnReleaseToPool();
}
