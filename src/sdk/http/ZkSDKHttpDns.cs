using System.Net;
using System.Net.Sockets;
using System.Text.Json;
using System.Text.Json.Serialization;
using Engine;

namespace Zk;

/// <summary>
/// Looks up names of hosts at a service of its own, which the platform's module asks. What that doesn't know, or doesn't say in time,
/// the system is asked. Main thread.
/// </summary>
public static partial class ZkSDKHttpDns {
    public const string TAG = "ZkSDKHttpDns", SDKID = "HttpDnsSDK";
    const string Question = "getHostByNameAsync";

    /// <summary>False keeps <see cref="Init"/> from doing anything.</summary>
    public static bool Enable = true;
    /// <summary>The module has got its account.</summary>
    public static bool IsHttpDnsOpened;

    static readonly TimeSpan patience = TimeSpan.FromSeconds(5);
    static readonly Dictionary<string, HashSet<Action<string>>> _httpRequestCallBack = [];
    static readonly Dictionary<string, HashSet<Action<List<string>>>> _ipRequestCallBack = [];

    static ZkSDKHttpDns() => ZkSDKProxy.RegisterCallback(Question, new DNSCallback());

    /// <summary>Opens the service with an account, which is JSON.</summary>
    public static void Init(string? json, bool useDefaultSetting = true) {
        if (string.IsNullOrEmpty(json)) Log.I(TAG, "Init HttpDns with null json: ");
        else if (!PackageConfigManager.IsEnableHttpDns()) Log.I(TAG, "Init httpdns ZkSDKHttpDns module not installed");
        else if (!Enable) Log.I(TAG, "Init httpdns not enabled");
        else {
            ZkSDKProxy.Call(SDKID, "initHttpDns", GetSetting(json, useDefaultSetting));
            IsHttpDnsOpened = true;
        }
    }

    /// <summary>The account as the module wants it; with the usual settings all its switches are on.</summary>
    public static string GetSetting(string json, bool useDefaultSetting) {
        var builder = SdkJson.Read<Builder>(json) ?? throw new JsonException("There is no account");
        if (useDefaultSetting) builder.SetEnableCacheIp(true).SetEnableExpiredIp(true).SetPreResolveAfterNetWorkChanged(true);
        return SdkJson.Write(builder.GetParams());
    }

    public static void Clean() => ZkSDKProxy.Call(SDKID, "clean", "{}");
    public static void CleanCache() => ZkSDKProxy.Call(SDKID, "cleanCache", "");
    public static void ReloadHost() { }

    // ---- questions

    /// <summary>Calls back with an address for the host of a URL, or with the host itself.</summary>
    public static void ForceUseHttpDns(string url, Action<string>? action) {
        string host = new Uri(ProcessDomain(url)).Host;
        if (IsIpAddress(host) || !IsInUse) {
            action.Tell(host);
            return;
        }
        if (action != null) AddHttpDnsCallBack(action, host);
        GetAddrByNameAsync(host);
    }

    /// <summary>Calls back with all addresses for the host of a URL; with none where the service is not in use.</summary>
    public static void GetIpsWithUrlAsync(string url, Action<List<string>>? callBack) {
        string host = new Uri(ProcessDomain(url)).Host;
        if (IsIpAddress(host) || !IsInUse) {
            callBack.Tell(IsIpAddress(host) ? [host] : []);
            return;
        }
        if (callBack != null) AddIpRequestCallBack(callBack, host);
        GetAddrByNameAsync(host);
    }

    /// <summary>Asks the module for a host, on a later turn of the main thread.</summary>
    public static void GetAddrByNameAsync(string domain) => MainThread.Post(() => {
        _ = LosePatience(domain);
        ZkSDKProxy.Call(SDKID, Question, SdkJson.Write(new { domain }));
    });

    public static void AddHttpDnsCallBack(Action<string> callBack, string domain) => Waiting(_httpRequestCallBack, domain).Add(callBack);
    public static void AddIpRequestCallBack(Action<List<string>> callBack, string domain) => Waiting(_ipRequestCallBack, domain).Add(callBack);

    static bool IsInUse => IsHttpDnsOpened && PackageConfigManager.IsEnableHttpDns();

    static HashSet<T> Waiting<T>(Dictionary<string, HashSet<T>> callbacks, string domain) =>
        callbacks.TryGetValue(domain, out var known) ? known : callbacks[domain] = [];

    // Whoever asks after the answer waits for another one, with others.
    static async Task LosePatience(string domain) {
        var (single, all) = (_httpRequestCallBack.GetValueOrDefault(domain), _ipRequestCallBack.GetValueOrDefault(domain));
        await Task.Delay(patience);
        bool stillWaits = single != null && _httpRequestCallBack.GetValueOrDefault(domain) == single
            || all != null && _ipRequestCallBack.GetValueOrDefault(domain) == all;
        if (stillWaits) await AskSystem(domain, "No answer in time for " + domain);
    }

    // ---- answers

    /// <summary>Takes what the module has found.</summary>
    public static void OnSDKCallback(string functionName, ZkSDKBaseRet result) {
        if (functionName != Question) return;
        DomainInfo? info = null;
        try { info = SdkJson.Read<DomainInfo>(result.data ?? ""); } catch (JsonException e) { Log.W(TAG, "GetAddrByNameAsync " + e.Message); }
        if (info is not { Domain: { Length: > 0 } domain }) Log.W(TAG, "GetAddrByNameAsync <UNK>" + result.data);
        else if (!result.IsSuccess()) _ = AskSystem(domain, "Failed to get host by domain " + domain);
        else if (info.All is { Count: > 0 } ips) CheckCallBack(domain, ips);
        else _ = AskSystem(domain, "No address is known for " + domain);
    }

    /// <summary>Tells all who wait for a host, each on a later turn of the main thread. Who asks again waits for the next answer.</summary>
    public static void CheckCallBack(string domain, List<string> ips) {
        if (_httpRequestCallBack.Remove(domain, out var single)) foreach (var callback in single) MainThread.Post(() => callback.Tell(ips[0]));
        if (_ipRequestCallBack.Remove(domain, out var all)) foreach (var callback in all) MainThread.Post(() => callback.Tell(ips));
    }

    static async Task AskSystem(string domain, string why) {
        Log.E(TAG, why);
        CheckCallBack(domain, [await Task.Run(() => FallbackToSystemDns(domain))]);
    }

    /// <summary>
    /// What the system says of a host, or of host:port; IPv4 goes first, and IPv6 stands in brackets.
    /// What it doesn't know stays as it is written. It may take seconds; any thread.
    /// </summary>
    public static string FallbackToSystemDns(string domain) {
        var (host, port) = Split(domain);
        try {
            var known = Dns.GetHostAddresses(host);
            if ((known.FirstOrDefault(static a => a.AddressFamily == AddressFamily.InterNetwork) ?? known.FirstOrDefault()) is { } address)
                return (address.AddressFamily == AddressFamily.InterNetworkV6 ? $"[{address}]" : address.ToString()) + port;
            Log.E($"DNS parse failed: {host} not find ip");
        } catch (Exception e) when (e is SocketException or ArgumentException) { Log.E($"DNS parse failed: {host}, error: {e.Message}"); }
        return domain;
    }

    // "[::1]:80", "host:80", "host"; the port keeps its colon.
    static (string Host, string Port) Split(string domain) {
        int end = domain.IndexOf(']'), colon = domain.IndexOf(':');
        if (domain.StartsWith('[') && end > 0) return (domain[1..end], domain[(end + 1)..] is [':', _, ..] port ? port : "");
        return colon > 0 && colon == domain.LastIndexOf(':') ? (domain[..colon], domain[colon..]) : (domain, "");
    }

    /// <summary>With "https://" in front where a scheme is missing.</summary>
    public static string ProcessDomain(string url) =>
        url.StartsWith("https://", StringComparison.OrdinalIgnoreCase) || url.StartsWith("http://", StringComparison.OrdinalIgnoreCase)
            ? url
            : "https://" + url;

    public static bool IsIpAddress(string? input) => IPAddress.TryParse(input, out _);

    /// <summary>What the module says of a host.</summary>
    public sealed class DomainInfo {
        [JsonPropertyName("domain")] public string? Domain { get; set; }
        [JsonPropertyName("ipv4")] public List<string?>? Ipv4 { get; set; }
        [JsonPropertyName("ipv6")] public List<string?>? Ipv6 { get; set; }

        internal List<string> All => [.. (Ipv4 ?? []).Concat(Ipv6 ?? []).OfType<string>().Where(IsIpAddress)];           // a name would lead elsewhere
    }

    sealed class DNSCallback : ISDKCallback {
        void ISDKCallback.OnSDKCallback(string moduleName, string functionName, ZkSDKBaseRet result) => OnSDKCallback(functionName, result);
    }
}
