using Engine;
using Engine.Scenes;

namespace orvel.libvlc;

/// <summary>Makes the pool of players at the start of a scene, with a window that shows what is in it.</summary>
public sealed partial class MediaPlayerPoolBootstrap : Component {
    static MediaPlayerPoolBootstrap? first;

    [Stored] public bool initializeOnStart = true;
    [Stored] public bool addMonitor = true;
    [Stored] public bool monitorVisible = true;
    [Stored] public MediaPlayerPoolMonitor.MonitorPosition monitorPosition = MediaPlayerPoolMonitor.MonitorPosition.TopRight;

    public void ClearAllPools() => MediaPlayerPool.Instance.ClearPool();

    protected override void OnCreated() {
        if (first.Stays() && first.SceneObject.Stays()) { this.Destroy(); return; }
        first = this;                                   // also while one before it still has to go, with its scene
        SceneObject.Scene = Scene.Persistent;
        if (!initializeOnStart) return;
        _ = MediaPlayerPool.Instance;
        if (!addMonitor) return;
        var monitor = SceneObject.Add<MediaPlayerPoolMonitor>();
        (monitor.showMonitor, monitor.monitorPosition) = (monitorVisible, monitorPosition);
        Log.Info("媒体播放器监视器已初始化，初始状态: " + (monitorVisible ? "显示" : "隐藏"));
    }

    protected override void OnDestroyed() {
        if (first != this) return;
        first = null;
        ClearAllPools();
    }
}
