namespace Zk;

/// <summary>What another platform is told apart by. Always empty here.</summary>
public sealed class AnalyticCaidInfo {
    public string boot_time_in_sec = "", country_code = "", language = "", device_name = "", system_version = "", machine = "",
        carrier_info = "", memory = "", disk = "", sys_file_time = "",
        model = "", time_zone = "", mntid = "", device_init_time = "";
}
