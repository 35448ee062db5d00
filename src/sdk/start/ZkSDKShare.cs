using Client.Base;
using Engine;

namespace Zk;

/// <summary>Shares texts and pictures with the player's friends elsewhere.</summary>
public static class ZkSDKShare {
    const string TAG = "ZkSDKShare", SHARE_TEXT = "shareText", SHARE_IMAGE = "shareImg", SHARE_WEBPAGE = "shareWebpage";

    static readonly ShareCallback callback = new();

    public static event OnZkSDKRetEventHandler<ZkSDKBaseRet>? ShareRetEvent;

    public static void Init() {
        foreach (string function in (ReadOnlySpan<string>)[SHARE_TEXT, SHARE_IMAGE, SHARE_WEBPAGE]) ZkSDKProxy.RegisterCallback(function, callback);
    }

    /// <summary>What is given in extra wins.</summary>
    public static void ShareText(ShareType type, string text, Dictionary<string, string>? extra) => Share(type, SHARE_TEXT, "text", text, extra);
    public static void ShareImage(ShareType type, byte[] bytes, Dictionary<string, string>? extra) =>
        Share(type, SHARE_IMAGE, "imgData", CryptoUtil.Base64Encode(bytes), extra);

    static void Share(ShareType type, string function, string name, string value, Dictionary<string, string>? extra) =>
        ZkSDKProxy.Call(type.GetShareType(), function, SdkJson.Write(new Dictionary<string, string> { [name] = value }.MergeWith(extra)));

    public static void OnShareCallback(string sdkId, string functionName, ZkSDKBaseRet result) {
        Log.I(TAG, $"OnShareCallback() sdkId:{sdkId} functionName:{functionName} result:{result.code}");
        ShareRetEvent.Tell(result);
    }

    public static void InviteDiscord(string discordLink) => ZkSDKImpl.OpenUrl(discordLink);

    /// <summary>Whether the player belongs to that guild.</summary>
    public static void DiscordCheck(string guildId, Action<AsyncResult>? done) {
        if (ZkSDKLogin.IsLogin()) {
            string url = FormFields.WithQuery(Router.GuildInfoUrl, ("guild_id", guildId), ("bundle_id", DeviceTools.GetBundleID()));
            ZkHttp.Get(url, null, done);
        } else {
            Log.E(TAG, "User not login");
            done.Answer(new(ResultCode.ERROR, "User not login", ""));
        }
    }

    sealed class ShareCallback : ISDKCallback {
        void ISDKCallback.OnSDKCallback(string moduleName, string functionName, ZkSDKBaseRet result) => OnShareCallback(moduleName, functionName, result);
    }
}
