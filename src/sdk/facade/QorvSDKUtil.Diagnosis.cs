using System.Globalization;
using Client.Base;
using Engine;
using Zk;

namespace Client.Sdk;

// Tests of the connection. The platform offers none, so each answers false at once.
public sealed partial class QorvSDKUtil {
    public static void NetDiag_Ping(string[] addresses, Action<bool>? callback) => callback.Answer(false);
    public static void NetDiag_TcpPing(string[] addresses, Action<bool>? callback) => callback.Answer(false);
    public static void NetDiag_Trace(string[] addresses, Action<bool>? callback) => callback.Answer(false);
    public static void NetDiag_Dns(Action<bool>? callback) => callback.Answer(false);
    public static void NetDiag_Http(Action<bool>? callback) => callback.Answer(false);
    public static void NetDiag_DnsUrl(string url, Action<bool>? callback) => callback.Answer(false);
    public static void NetDiag_HttpUrl(string url, Action<bool>? callback) => callback.Answer(false);
    public static void NetDiag_PingUrl(string url, Action<bool>? callback) => callback.Answer(false);
    public static void NetDiag_TcpPingUrl(string url, Action<bool>? callback) => callback.Answer(false);
    public static void NetDiag_TraceUrl(string url, Action<bool>? callback) => callback.Answer(false);
    public static void NetDiag_UdpPingUrl(string url, Action<bool>? callback) => callback.Answer(false);

    public static void ReportSdkPing(string ip) { }
    public static void ReportSdkTcpPing(string ip, int port) { }

    /// <summary>Follows the way to the host of an address.</summary>
    public static void ReportSdkTraceroute(string? urlStr) => ZkSDKCommon.Trace(WithoutScheme(urlStr ?? "").Split('/')[0]);

    public void StartTraceroute(string urlStr) { }

    public void TraceRouteCallback(string result) {
        LogError("[QorvSDKUtil] start traceroute result:", true);
        LogError(result, true);
        LogError("[QorvSDKUtil] end traceroute result", true);
    }

    /// <summary>The host of an address, or of host:port.</summary>
    public static string _extractHost(string url) => WithoutScheme(url) == url ? url.Split(':')[0] : new Uri(url).Host;

    /// <summary>The port of an address, or of host:port; 0 when there is none.</summary>
    public static int _extractPort(string url) {
        if (WithoutScheme(url) != url) return new Uri(url).Port;
        return url.Split(':') is [_, var port, ..] && int.TryParse(port, NumberStyles.Integer, CultureInfo.InvariantCulture, out int number) ? number : 0;
    }

    static string WithoutScheme(string url) =>
        url.StartsWith("http://", StringComparison.OrdinalIgnoreCase) ? url[7..]
        : url.StartsWith("https://", StringComparison.OrdinalIgnoreCase) ? url[8..]
        : url;
}
