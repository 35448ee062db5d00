namespace Zk;

/// <summary>A wireless network.</summary>
public sealed class AnalyticWifiInfo(string mac, string ssid) {
    public string mac = mac, ssid = ssid;
}
