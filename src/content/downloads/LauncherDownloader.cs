using Vexmoor.MuliThreadJobWork;

namespace Client.Content;

/// <summary>The launcher's side of downloads: drives the job queue until the game's own loop does.</summary>
public static class LauncherDownloader {
    public static void Update() => MuliThreadJobWork.Instance.Update();

    public static void OnApplicationQuit() {
        MuliThreadJobWork.Instance.Stop();
        if (DownloadManager.Instance.IsInited) DownloadManager.Instance.Uninit();
    }
}
