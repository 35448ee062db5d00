using Engine.Assets;

namespace Engine.Scenes;

public sealed partial class Scene {
    /// <summary>The bundle that it came out of, which stays open as long.</summary>
    internal Bundle? Source;

    /// <summary>
    /// Loads a scene out of an open bundle, or a built-in one, whose name is given in any letter case; none when there is none.
    /// All objects are built first, a few milliseconds a frame; then they come to life together. Of several bundles with such a scene one may be given.
    /// </summary>
    public static SceneLoad? Load(string name, SceneMode mode = SceneMode.Replace, Bundle? from = null) {
        MainThread.Check();
        return AssetIndex.Scene(name, from) is { } entry ? new SceneLoad(entry, mode) : null;
    }

    /// <summary>Destroys a scene with all its objects; none when no such scene is loaded.</summary>
    public static SceneLoad? Unload(string name) {
        MainThread.Check();
        return all.Find(s => s.Name.Equals(name, StringComparison.OrdinalIgnoreCase)) is { } scene ? new SceneLoad(scene) : null;
    }

    /// <summary>Destroys this scene with all its objects, whatever others have its name.</summary>
    public static SceneLoad? Unload(Scene scene) {
        MainThread.Check();
        return all.Contains(scene) ? new SceneLoad(scene) : null;
    }

    internal void LeaveSource() {
        Source?.ReleaseScene();
        Source = null;
    }
}
