using Client.Base;

namespace Zk;

/// <summary>Looks up names of hosts at a service of its own.</summary>
public static class ZkSDKHttpDns {
    public static bool Enable = true, IsHttpDnsOpened;

    public static void Init(string json, bool useDefaultSetting = true) => StandIn.Answer("The platform's look-up of names", 0);

    /// <summary>Calls back with an address for the host of a URL, or with the host itself.</summary>
    public static void ForceUseHttpDns(string url, Action<string>? action) => action?.Invoke(new Uri(url).Host);
}
