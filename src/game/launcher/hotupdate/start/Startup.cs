using Client.Content;
using Client.Game;
using Engine;
using Engine.Scenes;

namespace Vexmoor.Tidecore;

/// <summary>Begins a program without a check of its content: makes the launcher out of its own bundle, and goes.</summary>
public sealed partial class Startup : Component {
    public const string LAUNCHER_BUNDLE_NAME = Tq5Startup.LAUNCHER_BUNDLE_NAME, LAUNCHER_PREFAB_PATH = Tq5Startup.LAUNCHER_PREFAB_PATH;

    public static string VFSPath => RuntimeConst.VFSPath;

    protected override void OnCreated() => LoadPrefab();

    /// <summary>Without the bundle or the launcher in it, an error is in the log and nothing else happens.</summary>
    public void LoadPrefab() { if (Tq5Startup.LoadPrefab()) SceneObject.Destroy(); }
}
