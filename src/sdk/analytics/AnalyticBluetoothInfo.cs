namespace Zk;

/// <summary>A device nearby.</summary>
public sealed class AnalyticBluetoothInfo {
    public string? name, address;
}
