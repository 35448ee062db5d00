using System.ComponentModel;
using System.Diagnostics;
using System.Runtime.InteropServices;
using System.Text.Json;
using Engine;

namespace Client.Content;

/// <summary>
/// "settings.json" beside a program: what whoever runs games and servers has to say. It is JSON with a value for each name; games and
/// servers read the same form. A value may also be the name of a file beside it, where the text is long.
/// </summary>
static class ProgramSettings {
    public const string FileName = "settings.json";

    /// <summary>The same, as a release was made. A newer one replaces it, and never what somebody has written.</summary>
    public const string ReleaseName = "release.json";

    // Games may read others, too: what a game's content sets can be set here.
    static readonly string[] usual = [
        "town_server", "content_server", "gate_key", "chat_server",
        "listen", "town_port", "pages_port", "delivery_port", "town", "store", "notices", "most_players", "gate_private_key", "login_secret",
        "delivery_folder", "delivery_private_key", "patch_private_key", "hotfix"
    ];

    // What a release gives its operator to begin with, in a folder beside the programs.
    const string Given = "given";

    // Whoever makes releases has a folder with the same programs and other settings.
    const string OtherFolder = "SETTINGS_FOLDER";

    const string SigningKey = "keys/patches.pem";

    const string Chown = "/bin/chown";                  // a service may know no folders of programs

    static readonly JsonDocumentOptions relaxed = new() { CommentHandling = JsonCommentHandling.Skip, AllowTrailingCommas = true };

    /// <summary>
    /// Where settings, keys and all else lie that aren't the program's own: beside it. The servers of a release have a folder that a newer one
    /// replaces, and what is the operator's lies above that, or beside it where the release was made. Throws a <see cref="FormatException"/> when he can't be
    /// given what he begins with.
    /// </summary>
    public static string Folder => chosenFolder ??= Find(Path.TrimEndingDirectorySeparator(AppContext.BaseDirectory));
    static string? chosenFolder;

    /// <summary>These are the servers of a release, and not those of a checkout.</summary>
    public static bool IsReleased => Directory.Exists(Path.Combine(AppContext.BaseDirectory, Given));

    static string Find(string program) {
        if (!IsReleased) return program;
        if (Environment.GetEnvironmentVariable(OtherFolder) is { Length: > 0 } other) return Path.GetFullPath(other);
        string given = Path.Combine(program, Given);
        string servers = Path.GetDirectoryName(program)!, own = PlaceFor(servers);
        string[] files;
        try {
            files = Directory.GetFiles(given, "*", SearchOption.AllDirectories);
        } catch (UnauthorizedAccessException e) {       // root has copied a newer release over this one
            throw new FormatException($"{program} belongs to somebody else. {HowToGive(own)}", e);
        }
        try {
            if (!Directory.Exists(own)) GiveToOwner(servers, Directory.CreateDirectory(own).FullName);
            string written = Path.Combine(servers, FileName);               // before the first start
            if (File.Exists(written)) GiveOnce(written, Path.Combine(own, FileName));
            foreach (string file in files)
                GiveOnce(file, Path.Combine(own, Path.GetRelativePath(given, file)));
            GiveToOwner(own, [.. Directory.GetFileSystemEntries(given).Select(one => Path.Combine(own, Path.GetFileName(one)))]);
            return own;
        } catch (UnauthorizedAccessException e) {
            throw new FormatException($"{own} must be writable, for what belongs to this server. {HowToGive(own)}", e);
        } catch (IOException e) {
            throw new FormatException($"{own} must be writable, for what belongs to this server: {e.Message}", e);
        }
    }

    /// <summary>
    /// Where a release was made, the folder of its servers is there to be copied over those of a town, whose players would be gone if it had some of its own.
    /// So whoever starts it there has all that is his in a folder beside it; unless it lies inside already.
    /// </summary>
    static string PlaceFor(string servers) {
        string beside = servers + "-here", maker = Path.Combine(Path.GetDirectoryName(servers)!, "maker");
        return (Directory.Exists(beside) || Directory.Exists(maker)) && !Directory.Exists(Path.Combine(servers, "keys")) ? beside : servers;
    }

    /// <summary>What to tell whoever has started this as a user that may not write there. A service's user may have no name.</summary>
    public static string HowToGive(string folder) => $"Give all of it to the user who runs this server, as root: chown -R {geteuid()} {folder}";

    [DllImport("libc")] static extern uint geteuid();

    /// <summary>
    /// What root makes in a folder belongs to whoever has that: servers run under a name of their own, and others log in to look after them. Throws an
    /// <see cref="IOException"/> when it stays root's.
    /// </summary>
    public static void GiveToOwner(string folder, params string[] made) {
        if (OperatingSystem.IsWindows() || !Environment.IsPrivilegedProcess) return;
        try {
            using var change = Process.Start(File.Exists(Chown) ? Chown : "chown", ["-hR", "--reference=" + folder, "--", .. made]);
            change.WaitForExit();
            if (change.ExitCode == 0) return;
        } catch (Win32Exception) { }                    // there is no such program
        throw new IOException($"what is new in {folder} belongs to root, so that the servers may not be able to read it");
    }

    static void GiveOnce(string file, string place) {
        if (File.Exists(place)) return;
        Directory.CreateDirectory(Path.GetDirectoryName(place)!);
        string made = $"{place}.{Environment.ProcessId}";
        File.Copy(file, made, overwrite: true);         // with its rights
        try { File.Move(made, place); } catch (IOException) when (File.Exists(place)) { File.Delete(made); }       // another server has just started, too
    }

    /// <summary>A file or folder that a setting names: the operator's own, or else the one that came with the program.</summary>
    public static string Locate(string path) {
        string own = Path.Combine(Folder, path), shipped = Path.Combine(AppContext.BaseDirectory, path);
        return !Path.Exists(own) && Path.Exists(shipped) ? shipped : own;
    }

    /// <summary>What the release says: it counts for all that nobody has written beside the program.</summary>
    public static Dictionary<string, JsonElement> ReadShipped() {
        if (!IsReleased) return Read(Folder, ReleaseName);
        var shipped = Read(Path.Combine(AppContext.BaseDirectory, Given));
        // Games know a server by the key with which it signs, if it had that one first.
        if (File.Exists(Path.Combine(Folder, SigningKey))) shipped.Remove("delivery_private_key");
        return shipped;
    }

    /// <summary>All of them; none without such a text. Throws a <see cref="FormatException"/> that says what is wrong where.</summary>
    public static Dictionary<string, JsonElement> Read(string folder, string name = FileName) {
        string file = Path.Combine(folder, name);
        try {
            if (!File.Exists(file)) return [];
            using var text = JsonDocument.Parse(File.ReadAllText(file), relaxed);
            if (text.RootElement.ValueKind != JsonValueKind.Object) throw new FormatException($"{file} must begin with {{ and end with }}");
            var found = new Dictionary<string, JsonElement>();
            foreach (var one in text.RootElement.EnumerateObject()) found[one.Name] = one.Value.Clone();
            return found;
        } catch (JsonException e) {
            throw new FormatException($"{file} can't be understood from line {(e.LineNumber ?? 0) + 1} on. "
                + "Each setting is written as \"name\": \"value\", with a comma before the next one", e);
        } catch (Exception e) when (e is IOException or UnauthorizedAccessException) {
            throw new FormatException($"{file} can't be read: {e.Message}", e);
        }
    }

    /// <summary>What to tell whoever has written these names: one for each that is nearly a usual one, which then is as if it weren't set.</summary>
    public static IEnumerable<string> Slips(IEnumerable<string> names) {
        foreach (string name in names.Except(usual))
            if (Spelling.Hint(name, usual) is [':', ..] hint) yield return $"\"{name}\" in {FileName} is no setting{hint}";
    }

    /// <summary>
    /// A key as PEM text, where the setting has that or the name of a file with it. Throws a <see cref="FormatException"/> when there is none.
    /// </summary>
    public static string Key(string folder, string name, string value) {
        if (value.Contains("-----BEGIN ", StringComparison.Ordinal)) return value;
        try {
            string text = File.ReadAllText(Path.Combine(folder, value));
            if (text.Contains("-----BEGIN ", StringComparison.Ordinal)) return text;
            throw new FormatException($"\"{name}\" in {FileName} names {value}, which holds no key");
        } catch (Exception e) when (e is IOException or UnauthorizedAccessException or ArgumentException) {
            // What came with a program stands in no settings that anybody knows.
            throw new FormatException(Read(folder).ContainsKey(name) || !Read(folder, ReleaseName).ContainsKey(name)
                ? $"\"{name}\" in {FileName} must be a key or a file with one: {e.Message}"
                : $"{value} is missing, which came with this program. Unpack or install it again. {e.Message}", e);
        }
    }
}
