namespace Zk;

/// <summary>What the publisher's pages are told, in a cipher that only they can read.</summary>
static class PublisherPage {
    /// <summary>The address with what the page must know. With a player it also learns who has signed in here.</summary>
    public static string Address(string url, string platform, string? player = null) {
        var request = new Dictionary<string, string?> {
            ["platform"] = platform, ["bundleId"] = DeviceTools.GetBundleID(), ["reportUrl"] = Env.bigDataUrl,
            ["channelCode"] = Env.packageCode, ["lang"] = Env.LangCode, ["version"] = "1.0.0.0",
            ["appCode"] = "#" + Env.gameCode, ["deviceId"] = DeviceTools.GetDeviceId()
        };
        if (player != null) request["game_token"] = player;
        (request["clientId"], request["clientSecret"]) = (FennixLogin.ClientId, FennixLogin.ClientSecret);
        return $"{url}?requestAuth={CryptoUtil.ByteArrayToHexString(CryptoUtil.AesEncrypt(SdkJson.Write(request), Login.SignKey))}";
    }
}
