namespace Zk;

/// <summary>A processor, in records about the device.</summary>
public sealed class AnalyticCpuInfo {
    public string name = DeviceTools.GetCPUName(), num = DeviceTools.GetCPUNum().ToString();
}

/// <summary>Memory and disk in whole megabytes.</summary>
public sealed class AnalyticDeviceInfo {
    public string available_memory = DeviceTools.GetAvailableMemorySize(), disk_size = DeviceTools.GetTotalDiskSize();
    public string free_disk_size = DeviceTools.GetAvailableDiskSize(), physical_memory = DeviceTools.GetPhysicalMemorySize();
}

/// <summary>A graphics card, and its memory in megabytes.</summary>
public sealed class AnalyticGpuInfo {
    public string name = Engine.App.Device.GraphicsName, mem_size = Engine.App.Device.GraphicsMegabytes.ToString();
}

/// <summary>A wireless network.</summary>
public sealed class AnalyticWifiInfo(string mac, string ssid) {
    public string mac = mac, ssid = ssid;
}

/// <summary>A device nearby.</summary>
public sealed class AnalyticBluetoothInfo {
    public string? name, address;
}

/// <summary>What another platform is told apart by. Always empty here.</summary>
public sealed class AnalyticCaidInfo {
    public string boot_time_in_sec = "", country_code = "", language = "", device_name = "", system_version = "", machine = "", carrier_info = "", memory = "", disk = "", sys_file_time = "",
        model = "", time_zone = "", mntid = "", device_init_time = "";
}
