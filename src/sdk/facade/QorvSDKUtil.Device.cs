using System.Collections;
using Client.Content;
using Client.Net;
using Engine;
using Vexmoor.Base;
using Zk;

namespace Client.Sdk;

// The device, what it permits, and where the servers are.
public sealed partial class QorvSDKUtil {
    const int MAX_PERMISSION_RETRY = 3;
    const float PERMISSION_CHECK_INTERVAL = 1;
    const string Storage = "StoragePermission";

    // The game's names of languages.
    static readonly Dictionary<string, string> _languageCodeMap = new() {
        ["chinesesimplified"] = LangCode.Chinese, ["chinesetraditional"] = LangCode.TraditianlChinese,
        ["english"] = LangCode.English, ["indonesian"] = LangCode.Indonesian,
        ["korean"] = LangCode.Korean, ["thai"] = LangCode.Thailand, ["vietnamese"] = LangCode.Vietnamese
    };

    static Action<bool>? _registeredBatteryCallback;
    bool _storagePermission;

    public static bool IsMobile() => App.Device.IsPhone;
    public static bool IsGlobalPackage() => _proxy?.IsGlobalPackage() ?? false;
    public bool CheckIsEmulator() => DeviceTools.IsRunOnEmulator();
    public bool IsWifi() => App.Network == NetworkKind.Local;
    public bool IsNetWorkReachable() => App.Network != NetworkKind.None;
    public string GetEventLifeId() => _proxy?.GetEventLifeId() ?? "";
    public string GetDeviceId() => "";

    /// <summary>Told after every change of the language.</summary>
    public static void UpdateLanguage() { }

    /// <summary>The platform's code for a language of the game; English for others.</summary>
    public static string GetSdkLanguage(string _languageCode) => _languageCodeMap.GetValueOrDefault(_languageCode, LangCode.English);

    // ---- battery

    /// <summary>0 to 1; -1 when nobody knows.</summary>
    public static float GetBatteryLevel() => App.Battery.Level;

    public static bool GetBatteryIsCharging() => App.Battery.IsCharging;

    /// <summary>Called at once with whether the battery is charged, and at every change. There is one listener at a time.</summary>
    public static void RegisterBatteryStateCallback(Action<bool>? callback) {
        if (callback == null) return;
        UnRegisterBatteryStateCallback();
        _registeredBatteryCallback = callback;
        DeviceExtension.OnBatteryStateChanged += TellBattery;
        DeviceExtension.RegisterBatteryMonitor();
        callback.Tell(GetBatteryIsCharging());
    }

    public static void UnRegisterBatteryStateCallback() {
        if (_registeredBatteryCallback == null) return;
        _registeredBatteryCallback = null;
        DeviceExtension.OnBatteryStateChanged -= TellBattery;
        DeviceExtension.UnRegisterBatteryMonitor();
    }

    static void TellBattery(BatteryState state) => _registeredBatteryCallback.Tell(state.isCharging == 1);

    // ---- permissions

    public bool CheckStoragePermission() {
        if (_storagePermission) return true;
        if (Settings.GetInt(Storage) == 1) return _storagePermission = true;
        if (TryGetProxy()?.CheckStoragePermission() != true) return false;
        Settings.SetInt(Storage, 1);
        Settings.Save();
        return true;
    }

    public void ReqStoragePermission() => TryGetProxy()?.ReqStoragePermission();

    /// <summary>Asks whether the game may hear the player.</summary>
    public void ReqChatAudioPermission(Action<bool>? call) {
        if (TryGetProxy() is not { } proxy) call.Answer(false);
        else if (proxy.ReqAudioPermission()) call.Answer(true);
        else CoroutineManager.Instance.StartRoutine(RetryCheckPermission(proxy.ReqAudioPermission, call));
    }

    /// <summary>Asks three times more, a second apart.</summary>
    public IEnumerator RetryCheckPermission(Func<bool> checkPermission, Action<bool>? call) {
        var pause = Wait.RealSeconds(PERMISSION_CHECK_INTERVAL);
        for (int retry = 0; retry < MAX_PERMISSION_RETRY; retry++) {
            yield return pause;
            if (!checkPermission()) continue;
            call.Tell(true);
            yield break;
        }
        LogError("[QorvSDKUtil] Record audio permission denied after retries", true);
        call.Tell(false);
    }

    // ---- servers

    public static string GetVUVLoginServerDomain() => "";

    /// <summary>Where the list of game servers is.</summary>
    public static string[] GetBigServerList() => [RecoveryServerListAdapter.ServerListUrl];

    /// <summary>Hands the platform its account for the look-up of names.</summary>
    public void InitHttpDns() => Env.HttpDnsJson = SdkJson.Write(new {
        AccountId = SdkSettings.HttpDnsAccount, SecretKey = SdkSettings.HttpDnsSecret,
        AesSecretKey = SdkSettings.HttpDnsAesSecret, RegionKey = LauncherConfig.HttpDnsRegionKey,
        EnableCacheIp = LauncherConfig.HttpDnsEnableCacheIp, EnableExpiredIp = LauncherConfig.HttpDnsEnableExpiredIp,
        PreResolveAfterNetWorkChanged = LauncherConfig.HttpDnsPreResolve
    });
}
