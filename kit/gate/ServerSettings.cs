using System.Text.Json;
using Client.Content;

namespace Gate;

/// <summary>The config file of the servers: what the operator has written beside them, or else the release. Options of the command line go before it.</summary>
static class ServerSettings {
    static readonly Lazy<Dictionary<string, JsonElement>> all = new(Read);

    /// <summary>None when nothing is set. Throws a <see cref="FormatException"/> when the text can't be read.</summary>
    public static string? Get(string name) => all.Value.TryGetValue(name, out JsonElement value) && value.ToString() is { Length: > 0 } text ? text : null;

    /// <summary>A file or folder: the operator's own, or else the one that came with the server. Where that was started from doesn't matter.</summary>
    public static string? GetPath(string name) => Get(name) is { } path ? ProgramSettings.Locate(path) : null;

    static Dictionary<string, JsonElement> Read() {
        var found = ProgramSettings.Read(ProgramSettings.Folder);
        foreach (string slip in ProgramSettings.Slips(found.Keys)) ErrorOutput.WriteLine(slip);
        foreach ((string name, JsonElement value) in ProgramSettings.ReadShipped()) found.TryAdd(name, value);
        return found;
    }
}
