using System.Text.RegularExpressions;

namespace Client.Showcase;

/// <summary>The delivery server of the kit with a folder of files, not too fast, so that there is a speed to watch.</summary>
sealed partial class PracticeDelivery : IDisposable {
    const string Program = "Delivery";

    readonly KitServer server;

    PracticeDelivery(string folder, int bytesPerSecond) => server = new(Program, ["serve", folder, "--port", "0", "--speed", $"{bytesPerSecond}"], Port);

    /// <summary>Where the folder is.</summary>
    public string Address => $"http://127.0.0.1:{server.Place}";

    /// <summary>None where there is no such server to start.</summary>
    public static PracticeDelivery? Open(string folder, int bytesPerSecond) => KitServer.Has(Program) ? new(folder, bytesPerSecond) : null;

    [GeneratedRegex(" port ([0-9]+) serves ")]
    private static partial Regex Port { get; }

    public void Dispose() => server.Dispose();
}
