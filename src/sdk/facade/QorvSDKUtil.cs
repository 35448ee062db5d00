using Client.Base;
using Client.Content;
using Client.Net;
using Client.Scripts;
using Engine;
using Version;
using Vexmoor;
using Zk;
using Log = Engine.Log;

namespace Client.Sdk;

/// <summary>
/// The platform as scripts and the game see it: sign-in, accounts, device, reports. A desktop has no sign-in of its own, so
/// players sign in at the game's web service. Main thread.
/// </summary>
public sealed partial class QorvSDKUtil : Vexmoor.Base.Singleton<QorvSDKUtil> {
    /// <summary>Drops lines that aren't meant for players.</summary>
    public static bool isReleaseBundle;

    /// <summary>The way to the platform's own services. Whoever starts them sets it.</summary>
    internal static QorvSDKProxy? _proxy;

    bool _isInitSdk;
    Action<bool>? _onInitCallback;

    // ---- start and end

    /// <summary>The game needs no start of the platform, and goes on at once.</summary>
    public void InitSDKStatus(string sdkEnv, Action<bool>? onInitCallback) {
        _onInitCallback = null;
        _isInitSdk = true;
        Log.Info("[QorvSDKUtil] initialization skipped for recovery offline build");
        onInitCallback.Tell(true);
    }

    /// <summary>How a start of the platform has ended.</summary>
    public void InitSDKCallback(bool success) {
        if (success) {
            Log.Info("[QorvSDKUtil] init sdk success");
            RegisterEvents();
            InitializeReportTasks();
        }
        _onInitCallback.Tell(success);
        _onInitCallback = null;
        if (!success) LogError("[QorvSDKUtil] init sdk failed", true);
    }

    /// <summary>Helps out where the usual way to a service fails, and hears of what is to be reported. Once until <see cref="Uninit"/>.</summary>
    public void RegisterEvents() {
        RemoveEvents();
        _isInitSdk = true;
        DiskSpaceUtils.SetSdkGetAvailableDiskSizeFunc(DeviceTools.GetRealTimeAvailableDiskSize);
        HttpDnsRequest.SetGetTask(HttpDnsUtil.HttpGetTask);
        HttpDnsRequest.SetPostTask(HttpDnsUtil.HttpPostTask);
        ReportEventUtil.ReportCustomEvent += ReportCustomEventTlog;
        ReportEventUtil.OnNetworkError += Instance.StartTraceroute;
        MappingServerManager.Instance.OnBindMappingDataErrorEvent += HttpDnsUtil.ReqBodyAsync;
    }

    public override void Uninit() {
        if (!_isInitSdk) return;
        RemoveEvents();
        _reportTasks = null;
        UnRegisterBatteryStateCallback();
        _proxy?.UninitSDK();
        _proxy = null;
        _isInitSdk = false;
        base.Uninit();
    }

    static void RemoveEvents() {
        DiskSpaceUtils.SetSdkGetAvailableDiskSizeFunc(null);
        HttpDnsRequest.SetGetTask(null);
        HttpDnsRequest.SetPostTask(null);
        ReportEventUtil.ReportCustomEvent -= ReportCustomEventTlog;
        ReportEventUtil.OnNetworkError -= Instance.StartTraceroute;
        MappingServerManager.Instance.OnBindMappingDataErrorEvent -= HttpDnsUtil.ReqBodyAsync;
    }

    /// <summary>The way to the platform's own services. None unless somebody has started them, which the log then says.</summary>
    public static QorvSDKProxy? TryGetProxy() {
        if (_proxy == null) LogError("[QorvSDKUtil] sdk proxy is not init", true);
        return _proxy;
    }

    // ---- log

    public static void LogFormat(LogKind logType, bool force, bool releaseLog, string message, params object?[] args) {
        if (!isReleaseBundle || releaseLog) GS_Debug.LogFormat(logType, force, message, args);
    }

    public static void LogError(string message, bool releaseLog) { if (!isReleaseBundle || releaseLog) GS_Debug.LogError(message); }
    public static void LogWarning(string message, bool releaseLog) { }
}
