using Client.Content;
using Client.Scripts;

namespace Client.Sdk;

/// <summary>Names that the operators' service knows.</summary>
public static class CS_GMT_DataModel {
    public const string GMT_CLIENT_CONFIG = "/client/config";

    /// <summary>Where the service is: a setting of the deployment.</summary>
    public static string GMT_URL => LauncherConfig.GMTUrl;

    public static string GetPlatform() => LA_Utils.ENGINE_ANDROID ? "android" : LA_Utils.ENGINE_IOS ? "ios" : "pc";
}
