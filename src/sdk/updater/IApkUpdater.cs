namespace Client.Sdk;

/// <summary>A platform on which the program can replace itself by a newer package.</summary>
public interface IApkUpdater {
    /// <summary>Fetches a package that must have this digest. The listener may be called on any thread.</summary>
    void Start(string url, string sha256Hex, long minFreeBytes, NW_ApkUpdateManager.Listener listener);
    void Cancel();
    /// <summary>Whether the player lets this program install packages.</summary>
    bool CanInstall();
    void OpenInstallPermission();
    void Install(string path);
    int GetVersionCode();
}
