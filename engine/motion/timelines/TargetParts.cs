using Engine.Scenes;

namespace Engine.Motion;

/// <summary>Tracks take an object or the component that they need on it.</summary>
static class TargetParts {
    public static T? Part<T>(this EngineObject? target) where T : Component => target as T ?? target.Object()?.Get<T>();

    public static SceneObject? Object(this EngineObject? target) => target switch { SceneObject o => o, Component c => c.SceneObject, _ => null };
}
