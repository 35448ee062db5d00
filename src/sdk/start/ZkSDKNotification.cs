using System.Text.Json;
using Engine;

namespace Zk;

/// <summary>Lets the operator reach players who have allowed it when the game doesn't run.</summary>
public sealed class ZkSDKNotification : ISDKCallback {
    const string TAG = "ZkSDKNotification", SDKID = "Notification", UPDATE_TOKEN_FUN_NAME = "updateToken",
        REGISTER_NOTIFICATION_CALLBACK = "RegisterNotificationCallback",
        REGISTER_NOTIFICATION_FUN_NAME = "registerNotification";

    static bool _granted;

    /// <summary>The player has answered whether notices may come.</summary>
    public static event OnZkSDKRetEventHandler<ZkSDKBaseRet>? RegisterNotificationRetEvent;

    /// <summary>The player allows them.</summary>
    public static bool Granted => _granted;

    /// <summary>Before the first sign-in, or the player's answer would be missed.</summary>
    public static void Init() => ZkSDKProxy.RegisterCallback(SDKID, new ZkSDKNotification());

    public static void RegisterNotification() => ZkSDKProxy.CallGroup(SDKID, REGISTER_NOTIFICATION_FUN_NAME, "");

    public static void RegisterUserNotificationIfNeeded() { if (_granted && PackageConfigManager.IsEnableNotification()) RegisterNotification(); }

    public void OnSDKCallback(string moduleName, string functionName, ZkSDKBaseRet result) {
        if (functionName.Equals(UPDATE_TOKEN_FUN_NAME, StringComparison.OrdinalIgnoreCase)) SendTokenToServer(result);
        else if (functionName.Equals(REGISTER_NOTIFICATION_CALLBACK, StringComparison.OrdinalIgnoreCase)) {
            try { _granted = SdkJson.ReadTexts(result.data ?? "").GetValueOrDefault("granted") is { } granted && bool.Parse(granted); }
            catch (Exception e) when (e is JsonException or FormatException) { Log.E(TAG, "The player's answer can't be read: " + e.Message); }
            RegisterNotificationRetEvent.Tell(result);
        }
    }

    public static void SendTokenToServer(ZkSDKBaseRet result) {
        NotificationData? data = null;
        try { data = SdkJson.Read<NotificationData>(result.data ?? ""); } catch (JsonException) { }
        if (data == null) {
            Log.W("SendTokenToServer", "parse notification token error");
            return;
        }
        var form = ZkHttp.GetDeviceCommonParam().MergeWith(new() { ["token"] = data.Token!, ["token_type"] = data.TokenType! });
        if (!string.IsNullOrEmpty(data.RawToken)) form["raw_token"] = data.RawToken;
        ZkHttp.Post(Router.NotificationTokenRegisterUrl, form!.Encoded(),
            static answer => Log.I(TAG, "On SendTokenToServer Post Callback : " + answer.Outcome()));
    }
}
