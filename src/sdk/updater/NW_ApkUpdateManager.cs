using Client.Base;
using Engine;
using Engine.Scenes;

namespace Client.Sdk;

/// <summary>Lets scripts replace the program by a newer package, on platforms that can. What the platform tells reaches them on the main thread.</summary>
public static class NW_ApkUpdateManager {
    const long MinFreeBytes = 800_000_000;

    static readonly Lock s_kLock = new();
    static readonly LinkedList<Evt> s_kQueue = [];
    static Action<string, string>? m_kProgressLuaCallback, m_kStateLuaCallback;
    static Pump? s_kPump;
    static readonly Attempts downloads = new();
    static string s_strReadyApkPath = "";

    readonly record struct Evt(bool IsProgress, string A, string B, Attempt? Of = null);

    /// <summary>Brings the packages; none on a desktop.</summary>
    public static IApkUpdater? Updater { get; set; }

    static IApkUpdater Platform => Updater ?? throw new PlatformNotSupportedException("This platform installs no packages");

    /// <summary>Told how many bytes have come, of how many.</summary>
    public static void SetProgressCallback(Action<string, string>? kLuaCallback) => m_kProgressLuaCallback = kLuaCallback;

    /// <summary>Told the state and more about it: "READY", "PERMISSION_REQUIRED", "FAILED", and whatever the platform says besides.</summary>
    public static void SetStateCallback(Action<string, string>? kLuaCallback) => m_kStateLuaCallback = kLuaCallback;

    /// <summary>What they have fetched isn't what the next ones asked for.</summary>
    internal static void ForgetScripts() {
        lock (s_kLock) s_strReadyApkPath = "";
        downloads.Drop();
        (m_kProgressLuaCallback, m_kStateLuaCallback) = (null, null);
    }

    public static bool IsSupported() => Updater != null;

    /// <summary>Fetches a package. Reports of an earlier one no longer count.</summary>
    public static void StartUpdate(string url, string sha256Hex) => Try("start", () => {
        Listener listener;
        lock (s_kLock) (s_strReadyApkPath, listener) = ("", new Listener(downloads.BeginFor(null)));
        Platform.Start(url, sha256Hex, MinFreeBytes, listener);
    });

    public static void Cancel() => Try("cancel", static () => Platform.Cancel());

    public static bool CanInstall() => Ask(static () => Platform.CanInstall());

    public static void OpenInstallPermission() => Try("openInstallPermission", static () => Platform.OpenInstallPermission());

    /// <summary>Installs the package that is ready.</summary>
    public static void LaunchInstall() => Try("launch", static () => {
        if (s_strReadyApkPath.Length == 0) Enqueue(new(false, "FAILED", "launch: not READY"));
        else if (!CanInstall()) Enqueue(new(false, "PERMISSION_REQUIRED", ""));
        else Platform.Install(s_strReadyApkPath);
    });

    /// <summary>The number of this program's package; 0 when nobody knows.</summary>
    public static int GetVersionCode() => Ask(static () => Platform.GetVersionCode());

    static void Try(string operation, Action work) {
        if (!s_kPump.Alive()) s_kPump = new SceneObject("NW_ApkUpdateManagerPump") { Scene = Scene.Persistent }.Add<Pump>();
        try { work(); } catch (Exception e) { Enqueue(new(false, "FAILED", $"{operation}: {e.Message}")); }
    }

    static T? Ask<T>(Func<T> question) {
        try { return question(); } catch (Exception e) {
            Log.Info($"[ApkUpdate] {e.Message}");
            return default;
        }
    }

    // Of reports that follow each other, the last one says all.
    static void Enqueue(Evt news) {
        lock (s_kLock) {
            if (news.IsProgress && s_kQueue.Last is { Value.IsProgress: true }) s_kQueue.RemoveLast();
            s_kQueue.AddLast(news);
        }
    }

    /// <summary>Hears of one download. Any thread.</summary>
    public sealed class Listener(Attempt download) {
        public void onProgress(long got, long total) =>
            Report(new(true, FormattableString.Invariant($"{got}"), FormattableString.Invariant($"{total}"), download));

        public void onState(string state, string? detail) => Report(new(false, state, detail ?? "", download));

        void Report(Evt news) {
            lock (s_kLock) {
                if (!download.IsOpen) return;
                if (news is { IsProgress: false, A: "READY" }) s_strReadyApkPath = news.B;
                Enqueue(news);
            }
        }
    }

    sealed class Pump : Component {
        protected override void OnUpdate() {
            int left;
            lock (s_kLock) left = s_kQueue.Count;       // what the callbacks cause comes in the next frame
            for (; left > 0; left--) {
                Evt news;
                lock (s_kLock) {
                    if (s_kQueue.First is not { } first) return;
                    news = first.Value;
                    s_kQueue.RemoveFirst();
                }
                if (news.Of is { IsOpen: false }) continue;
                var callback = news.IsProgress ? m_kProgressLuaCallback : m_kStateLuaCallback;
                try { callback?.Invoke(news.A, news.B); } catch (Exception e) { Log.Warning($"[ApkUpdate] Lua callback threw: {e.Message}"); }
            }
        }
    }
}
