using Engine;

namespace Zk;

/// <summary>Pages of the operator that must know who comes, and on what. They read it with a key of theirs.</summary>
static class OperatorPage {
    public static string Address(string url, string key) {
        string player = ZkSDKLogin.currentAccount?.accountId is { Length: > 0 } id ? id : "guest_" + DeviceTools.GetDeviceId();
        string info = SdkJson.Write(new {
            sdk_info = new { version = DeviceTools.GetSdkVersion() },
            system_info = new {
                language = LanguageManager.Instance.GetCurLang(), os = DeviceTools.GetOS(),
                os_version = DeviceTools.GetDeviceOS(), resolution = DeviceTools.GetRatio(),
                network = DeviceTools.GetNetworkState(), brand = DeviceTools.GetDeviceBrand(), device_id = DeviceTools.GetDeviceId()
            },
            token = ZkSDKLogin.Token,
            app_info = new { name = App.Options.Product, version = DeviceTools.GetVersionName(), package_name = DeviceTools.GetBundleID() },
            role_info = ZkSDKAnalytics.GetRoleInfo()
        });
        return FormFields.WithQuery(url, ("game_code", Env.gameCode), ("open_id", player), ("channel", "game"),
            ("language", Env.LangCode), ("region", Env.region),
            ("info", Convert.ToHexString(CryptoUtil.AesEncrypt(info, key))));
    }
}
