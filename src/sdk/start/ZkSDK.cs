using Engine.Scenes;

namespace Zk;

/// <summary>Starts the platform's services.</summary>
public static class ZkSDK {
    /// <summary>True once all services have started.</summary>
    public static bool Initialized { get; internal set; }

    /// <summary>How the platform's own start ended.</summary>
    public static event OnZkSDKRetEventHandler<ZkSDKBaseRet>? InitRetEvent;

    /// <summary>The object on which the services live.</summary>
    public static SceneObject? GetSceneNode() => null;

    public static void OnInitRet(ZkSDKBaseRet data) => InitRetEvent?.Invoke(data);
}
