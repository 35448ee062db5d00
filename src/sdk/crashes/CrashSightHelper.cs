using System.Globalization;
using Client.Content;
using Engine;
using Engine.Scenes;
using Vexmoor;
using Zk;
using Log = Engine.Log;

namespace Client.Sdk;

/// <summary>
/// Tells the reports of crashes who plays, where, and which version. There are reports from <see cref="PreInit"/> on, which scripts call in games that want
/// some. Lantern Bay doesn't: its log file has every crash. They stay on this machine in any case.
/// </summary>
public static class CrashSightHelper {
    static readonly CsCrashCallBack _crashCallBack = new();
    static readonly List<string> sceneMap = [];
    static bool m_bInit;

    /// <summary>The service that collects crashes, and the game's name there.</summary>
    public static string? AppId { get; private set; }
    /// <summary>The address of that service. Nothing is sent there: reports lie in the player's folder "crashes".</summary>
    public static string? URL { get; private set; }
    public static string UserId { get; private set; } = "000";

    /// <summary>Begins to collect crashes. Once until <see cref="Uninit"/>.</summary>
    public static void PreInit(string appId) {
        if (m_bInit) return;
        m_bInit = true;
        InitCrashSightParams();
        CrashReports.Start(static () => _crashCallBack.OnCrashBaseRetEvent(CsCrashCallBack.VersionText, 0));
        Scene.Loaded += _onSceneLoad;
        Scene.Unloaded += _onSceneUnload;
        Log.Written += _onTidecoreCrashDetected;
        GS_Debug.RegisterCustomLogFunc(CrashSightLog);
        SetCiInfo();
    }

    public static void Uninit() {
        if (!m_bInit) return;
        m_bInit = false;
        CrashReports.Stop();
        Scene.Loaded -= _onSceneLoad;
        Scene.Unloaded -= _onSceneUnload;
        Log.Written -= _onTidecoreCrashDetected;
        GS_Debug.UnregisterCustomLogFunc(CrashSightLog);
    }

    public static void InitCrashSightParams() => (AppId, URL) = (SdkSettings.CrashAppId, $"https://{SdkSettings.CrashHost}/pb/async");

    /// <summary>Names the build.</summary>
    public static void SetCiInfo() {
        if (string.IsNullOrEmpty(LauncherConfig.P4Branch)) GS_Debug.LogError("[CrashSightHelper] ci_branch missing");
        else CrashReports.SetValue("ci_branch", LauncherConfig.P4Branch);
        if (string.IsNullOrEmpty(LauncherConfig.CiUrl)) GS_Debug.LogError("[CrashSightHelper] ci_url missing");
        else CrashReports.SetValue("ci_url", LauncherConfig.CiUrl);
    }

    // ---- who plays, and what

    public static void InitUserInfo(string resVer, string? userId) => CrashReports.SetValue("userId", UserId = userId ?? UserId);
    public static void SetUserId(string userId) { if (userId != UserId) CrashReports.SetValue("userId", userId); }
    public static void SetResVersion(string appVersion) => CrashReports.SetValue("ResVersion", appVersion);
    public static void SetHotfixVersion(string hotfixVersion) => CrashReports.SetValue("Hotfix", hotfixVersion);

    public static void SetRoleInfo(string? roleId, string? roleName, string? roleLevel, string? roleCareer) {
        CrashReports.SetValue("roleId", roleId);
        CrashReports.SetValue("roleName", roleName);
        CrashReports.SetValue("roleLevel", roleLevel);
        CrashReports.SetValue("roleCareer", roleCareer);
    }

    /// <summary>Names the scenes that are loaded.</summary>
    public static void UpdateSceneName() => CrashReports.SetValue("scene", string.Concat(sceneMap.Select(static name => name + " ")));

    static void _onSceneLoad(Scene scene, SceneMode mode) { if (!sceneMap.Contains(scene.Name)) sceneMap.Add(scene.Name); }
    static void _onSceneUnload(Scene scene) => sceneMap.Remove(scene.Name);

    // ---- the log

    public static void CrashSightLog(string condition, string stackTrace, LogKind type) {
        var severity = ConvertLogType(type);
        CrashReports.PrintLog(severity, DateTime.Now.ToString("yyyy-MM-dd HH:mm:ss.fff", CultureInfo.InvariantCulture));
        CrashReports.PrintLog(severity, type.ToString());
        CrashReports.PrintLog(severity, condition);
        CrashReports.PrintLog(severity, stackTrace);
    }

    public static CrashSeverity ConvertLogType(LogKind logType) => logType switch {
        LogKind.Error or LogKind.Assert or LogKind.Exception => CrashSeverity.Error,
        LogKind.Warning => CrashSeverity.Warning,
        _ => CrashSeverity.Info
    };

    static void _onTidecoreCrashDetected(string condition, string stackTrace, LogKind type) {
        if (type == LogKind.Error && condition.Contains("[tidecore]") && condition.Contains("CRASH!!!"))
            CrashReports.Report("[Tidecore] ", condition, stackTrace);
    }
}
