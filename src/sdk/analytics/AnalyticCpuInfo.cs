namespace Zk;

/// <summary>A processor, in records about the device.</summary>
public sealed class AnalyticCpuInfo {
    public string name = DeviceTools.GetCPUName(), num = DeviceTools.GetCPUNum().ToString();
}
