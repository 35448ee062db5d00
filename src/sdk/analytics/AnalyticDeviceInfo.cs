namespace Zk;

/// <summary>Memory and disk in whole megabytes.</summary>
public sealed class AnalyticDeviceInfo {
    public string available_memory = DeviceTools.GetAvailableMemorySize(), disk_size = DeviceTools.GetTotalDiskSize();
    public string free_disk_size = DeviceTools.GetAvailableDiskSize(), physical_memory = DeviceTools.GetPhysicalMemorySize();
}
