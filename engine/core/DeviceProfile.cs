using System.Globalization;
using System.Runtime.InteropServices;

namespace Engine;

/// <summary>The system that a program runs on.</summary>
public enum Platform {
    /// <summary>Windows.</summary>
    Windows,
    /// <summary>Linux.</summary>
    Linux,
    /// <summary>macOS.</summary>
    MacOS,
    /// <summary>An Android phone.</summary>
    Android,
    /// <summary>An iPhone.</summary>
    IPhone
}

/// <summary>How a machine is connected.</summary>
public enum NetworkKind {
    /// <summary>Not at all.</summary>
    None,
    /// <summary>Over a phone network.</summary>
    Mobile,
    /// <summary>Over a local network, with or without a cable.</summary>
    Local
}

/// <summary>What the program says it runs on.</summary>
public sealed record DeviceProfile {
    /// <summary>This computer, truthfully.</summary>
    public static DeviceProfile Desktop { get; } = new() {
        Platform = System.OperatingSystem.IsWindows() ? Platform.Windows : System.OperatingSystem.IsMacOS() ? Platform.MacOS : Platform.Linux,
        Model = RuntimeInformation.OSArchitecture.ToString(),
        DeviceName = Environment.MachineName,
        DeviceId = Machine.Id(),
        OperatingSystem = RuntimeInformation.OSDescription,
        ProcessorType = Machine.ProcessorFact("model name") ?? Environment.GetEnvironmentVariable("PROCESSOR_IDENTIFIER")
            ?? RuntimeInformation.ProcessArchitecture.ToString(),
        ProcessorMegahertz = float.TryParse(Machine.ProcessorFact("cpu MHz"), CultureInfo.InvariantCulture, out float megahertz) ? (int)megahertz : 0,
        Language = Machine.LanguageOf(Machine.Locale()),
        Country = Machine.CountryOf(Machine.Locale()),
        ProcessorCount = Environment.ProcessorCount,
        MemoryMegabytes = (int)(GC.GetGCMemoryInfo().TotalAvailableMemoryBytes >> 20)
    };

    /// <summary>An ordinary Android phone, for tests and content paths.</summary>
    public static DeviceProfile Phone { get; } = new() {
        Platform = Platform.Android, Model = "Phone", DeviceName = "Phone", DeviceId = "phone", OperatingSystem = "Android 14", ProcessorType = "ARM64",
        Language = "English", ProcessorCount = 8, ProcessorMegahertz = 2400, MemoryMegabytes = 8192, GraphicsMegabytes = 2048, Network = NetworkKind.Local
    };

    /// <summary>The system.</summary>
    public Platform Platform;
    /// <summary>True for Android and iPhone.</summary>
    public bool IsPhone => Platform is Platform.Android or Platform.IPhone;
    /// <summary>Its model.</summary>
    public string Model = "";
    /// <summary>Its own name.</summary>
    public string DeviceName = "";
    /// <summary>What tells it from others.</summary>
    public string DeviceId = "";
    /// <summary>Name and version of the system.</summary>
    public string OperatingSystem = "";
    /// <summary>The name of its processor.</summary>
    public string ProcessorType = "";
    /// <summary>"English", "ChineseSimplified".</summary>
    public string Language = "";
    /// <summary>"DE", "TW"; empty when the system doesn't tell.</summary>
    public string Country = "";
    /// <summary>Logical processors.</summary>
    public int ProcessorCount = 1;
    /// <summary>0 when unknown.</summary>
    public int ProcessorMegahertz;
    /// <summary>Main memory.</summary>
    public int MemoryMegabytes;
    /// <summary>Memory of the graphics card.</summary>
    public int GraphicsMegabytes;
    /// <summary>Left empty: filled in by the graphics part.</summary>
    public string GraphicsName = "";
    /// <summary>Left empty: filled in by the graphics part.</summary>
    public string GraphicsVendor = "";
    /// <summary>Left empty: filled in by the graphics part.</summary>
    public string GraphicsVersion = "";
    /// <summary>Set: <see cref="App.Network"/> always answers this.</summary>
    public NetworkKind? Network;
    /// <summary>Set: <see cref="App.Battery"/> always answers this.</summary>
    public Battery? Battery;
}
