using System.Text.Json;
using Client.Content;

namespace Builder;

/// <summary>
/// Marks a build for each assembly that can be replaced: an update of code says for which mark it was made, and other builds refuse it. What comes with the
/// program marks itself.
/// </summary>
static class CodeMarks {
    const string Config = "builtin/TidecoreConfig.json", Version = "builtin/AppVersion.txt", Names = "dheAssemblyNames", Folder = "TidecoreSnapshot";

    public static void Write(string source, string target, string? programFolder) {
        if (!File.Exists(Path.Combine(source, Config)) || !File.Exists(Path.Combine(source, Version))) return;
        var options = new JsonDocumentOptions { CommentHandling = JsonCommentHandling.Skip, AllowTrailingCommas = true };
        using var config = JsonDocument.Parse(File.ReadAllText(Path.Combine(source, Config)), options);
        if (!config.RootElement.TryGetProperty(Names, out var names)) return;
        string version = $"version {File.ReadAllText(Path.Combine(source, Version)).Trim()};";
        string folder = Directory.CreateDirectory(Path.Combine(target, Folder)).FullName;
        foreach (var name in names.EnumerateArray()) {
            string? shipped = programFolder == null ? null
                : Directory.EnumerateFiles(programFolder, name.GetString() + ".dll", SearchOption.AllDirectories)
                    .Order(StringComparer.Ordinal).FirstOrDefault();
            string mark = shipped == null ? version : $"{version} {ContentTree.DigestOf(shipped)};";
            string file = Path.Combine(folder, name.GetString() + ".mv.bytes");
            if (!File.Exists(file) || File.ReadAllText(file) != mark) File.WriteAllText(file, mark);        // a new file has all content checked again
        }
    }
}
