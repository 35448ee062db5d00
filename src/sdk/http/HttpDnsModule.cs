using System.Net;
using System.Net.Sockets;

namespace Zk;

/// <summary>The platform's module that looks up names of hosts. A desktop has no service for it, and asks the system.</summary>
sealed class HttpDnsModule() : SDKModule(ZkSDKHttpDns.SDKID) {
    public override void Call(string function, string parameters) {
        if (function == "getHostByNameAsync") Find(SdkJson.ReadTexts(parameters).GetValueOrDefault("domain") ?? "");
        else if (function is not ("initHttpDns" or "clean" or "cleanCache")) base.Call(function, parameters);
    }

    async void Find(string domain) {
        try {
            var known = await Dns.GetHostAddressesAsync(domain);
            Answer("getHostByNameAsync", SdkJson.Write(new {
                domain, ipv4 = Texts(known, AddressFamily.InterNetwork),
                ipv6 = Texts(known, AddressFamily.InterNetworkV6)
            }));
        } catch (Exception e) when (e is SocketException or ArgumentException) {
            Answer("getHostByNameAsync", SdkJson.Write(new { domain }), ResultCode.ERROR, e.Message);
        }
    }

    static string[] Texts(IPAddress[] addresses, AddressFamily family) => [.. addresses.Where(a => a.AddressFamily == family).Select(static a => a.ToString())];
}
