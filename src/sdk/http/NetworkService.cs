using Engine.Scenes;

namespace Zk;

/// <summary>Sends the requests of the platform's services.</summary>
public sealed class NetworkService : Component {
    static NetworkService? instance;

    /// <summary>None before the services have started.</summary>
    public static NetworkService? Instance => instance;

    public static void Init(SceneObject? sceneNode) {
        if (sceneNode == null) Log.E("NetworkService", "Init() error, sceneNode is null");
        else sceneNode.Add<NetworkService>();
    }

    protected override void OnCreated() => instance = this;

    protected override void OnDestroyed() { if (instance == this) instance = null; }
}
