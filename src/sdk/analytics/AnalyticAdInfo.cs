namespace Zk;

/// <summary>Where the player got the game.</summary>
public sealed class AnalyticAdInfo {
    public string ad_channel = DeviceTools.GetAdChannel();
}
