using System.Net.NetworkInformation;
using System.Runtime.InteropServices;
using System.Security.Cryptography;
using System.Text;

namespace Engine;

/// <summary>Asks the system about the computer.</summary>
static partial class Machine {
    public static NetworkKind Network() {
        foreach (var card in NetworkInterface.GetAllNetworkInterfaces())
            if (card.OperationalStatus == OperationalStatus.Up
                && card.NetworkInterfaceType is not (NetworkInterfaceType.Loopback or NetworkInterfaceType.Tunnel))
                return card.NetworkInterfaceType is NetworkInterfaceType.Wwanpp or NetworkInterfaceType.Wwanpp2 ? NetworkKind.Mobile : NetworkKind.Local;
        return NetworkKind.None;
    }

    /// <summary>The country of such a locale; empty when it names none.</summary>
    public static string CountryOf(string locale) =>
        locale.Split('.', '@')[0].Split('-', '_').Skip(1).FirstOrDefault(static p => p.Length == 2 && p.All(char.IsAsciiLetter))?.ToUpperInvariant() ?? "";

    public static unsafe Battery Battery() {
        int percent;
        var state = SDL.SDL3.SDL_GetPowerInfo(null, &percent);
        return new(percent < 0 ? -1 : percent / 100f, state is SDL.SDL_PowerState.SDL_POWERSTATE_CHARGING or SDL.SDL_PowerState.SDL_POWERSTATE_CHARGED);
    }

    // The base library knows no locales here, so that numbers and texts are the same on every machine.
    public static unsafe string Locale() {
        if (!System.OperatingSystem.IsWindows())
            return new[] { "LC_ALL", "LC_MESSAGES", "LANG" }.Select(Environment.GetEnvironmentVariable)
                .FirstOrDefault(static v => !string.IsNullOrEmpty(v)) ?? "";
        char* name = stackalloc char[85];
        int length = GetUserDefaultLocaleName(name, 85);
        return length > 0 ? new(name, 0, length - 1) : "";
    }

    [DllImport("kernel32", ExactSpelling = true)]
    static extern unsafe int GetUserDefaultLocaleName(char* name, int room);

    // Hashed, because the system's own number is not meant to leave the machine.
    public static string Id() {
        string id = Environment.MachineName;
        try {
            if (System.OperatingSystem.IsWindows())
                id = Microsoft.Win32.Registry.GetValue(@"HKEY_LOCAL_MACHINE\SOFTWARE\Microsoft\Cryptography", "MachineGuid", null) as string ?? id;
            else if (File.Exists("/etc/machine-id")) id = File.ReadAllText("/etc/machine-id");
        } catch (Exception e) when (e is IOException or UnauthorizedAccessException or System.Security.SecurityException) {
            // The name has to do.
        }
        return Convert.ToHexStringLower(SHA256.HashData(Encoding.UTF8.GetBytes("engine " + id.Trim())).AsSpan(0, 16));
    }

    public static string? ProcessorFact(string name) {
        try {
            if (System.OperatingSystem.IsLinux())
                foreach (string line in File.ReadLines("/proc/cpuinfo"))
                    if (line.StartsWith(name, StringComparison.Ordinal)) return line[(line.IndexOf(':') + 1)..].Trim();
        } catch (IOException) {
            // Other sources, or none.
        }
        return null;
    }
}
