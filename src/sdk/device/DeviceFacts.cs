using System.Globalization;
using System.Net.NetworkInformation;
using System.Runtime.InteropServices;
using Client.Content;
using Engine;

namespace Zk;

/// <summary>What the system tells of this machine. Sizes are whole megabytes; what it doesn't tell, or is nobody's business, is empty.</summary>
static class DeviceFacts {
    const string Windows = @"HKEY_LOCAL_MACHINE\HARDWARE\DESCRIPTION\System\BIOS";

    public static string Brand => App.Device.IsPhone ? App.Device.DeviceName : Hardware("sys_vendor", "SystemManufacturer");

    public static string Model => !App.Device.IsPhone && Hardware("product_name", "SystemProductName") is { Length: > 0 } name ? name : App.Device.Model;

    public static string MemoryFree {
        get {
            var memory = GC.GetGCMemoryInfo();
            return Megabytes(Math.Max(0, memory.TotalAvailableMemoryBytes - memory.MemoryLoadBytes));
        }
    }

    public static string DiskSize => Megabytes(Disk.TotalSize);
    public static string DiskFree => Megabytes(Disk.AvailableFreeSpace);

    /// <summary>How servers are told which program this is: name, version and system.</summary>
    public static string UserAgent => $"{App.Options.Identifier}/{App.Options.Version} ({App.Device.OperatingSystem}; {RuntimeInformation.OSArchitecture})";

    /// <summary>One of <see cref="LangCode"/>; English where there are no texts.</summary>
    public static string Language => LangCode.Of(App.Device.Language);

    /// <summary>"1.2.3" gives 10203.</summary>
    public static int VersionCode => App.Options.Version.Split('.').Take(3).Aggregate(0, static (code, part) =>
        code * 100 + (int.TryParse(part, NumberStyles.None, CultureInfo.InvariantCulture, out int number) ? number : 0));

    /// <summary>A number that only this installation has. None when it can't be kept: players without an account would share one, or lose theirs.</summary>
    public static string InstallationId => Kept("installation", static () => Guid.NewGuid().ToString("N")[..16]);

    /// <summary>When the program was first used, in milliseconds since 1970.</summary>
    public static string InstallTime => Kept("installed", static () => DateTool.CurrentMilliSeconds().ToString(CultureInfo.InvariantCulture));

    public static NetworkState Network => App.Network switch {
        NetworkKind.None => NetworkState.Unavailable,
        NetworkKind.Mobile => NetworkState.Mobile,
        _ when NetworkInterface.GetAllNetworkInterfaces().Any(static n =>
            n.OperationalStatus == OperationalStatus.Up && n.NetworkInterfaceType == NetworkInterfaceType.Wireless80211) => NetworkState.Wifi,
        _ => NetworkState.Ethernet
    };

    static DriveInfo Disk => new(OperatingSystem.IsWindows() ? Path.GetPathRoot(Folders.Persistent)! : Folders.Persistent);

    static string Megabytes(long bytes) => (bytes >> 20).ToString(CultureInfo.InvariantCulture);

    static string Kept(string key, Func<string> make) => PreferenceStore.OfDevice.Keep(key, make, out string value) ? value : "";

    static string Hardware(string linuxName, string windowsName) {
        try {
            if (OperatingSystem.IsWindows()) return Microsoft.Win32.Registry.GetValue(Windows, windowsName, null) as string ?? "";
            string file = "/sys/class/dmi/id/" + linuxName;
            return File.Exists(file) ? File.ReadAllText(file).Trim() : "";
        } catch (Exception e) when (e is IOException or UnauthorizedAccessException or System.Security.SecurityException) { return ""; }
    }
}
