using System.Globalization;
using Builder;
using Client.Content;
using Tq5.Security;

namespace Delivery;

/// <summary>What a patch has to know of a game that players have: which files it came with, not what is in them. So the game itself needn't be kept.</summary>
sealed class ShippedContent {
    const string Packed = "VFS/";

    readonly Dictionary<string, string> files = new(StringComparer.Ordinal);
    readonly List<string> offered = [];                     // to scripts: a line for each class of the program

    ShippedContent(string tree, uint version, DateTime made, string key) => (Tree, Version, Made, Key) = (tree, version, made, key);

    /// <summary>The digest of its list of files, by which games say what they came with.</summary>
    public string Tree { get; }

    /// <summary>The first number, which counts for engine and game.</summary>
    public uint Version { get; }

    public DateTime Made { get; }

    /// <summary>The public key that it trusts.</summary>
    public string Key { get; }

    /// <summary>What scripts can have of its program. Empty when that wasn't noted yet.</summary>
    public HashSet<string> ScriptNames => field ??= Client.Scripts.ScriptNames.Read(offered);

    /// <summary>For the operator, who has given out several.</summary>
    public string Name => string.Create(CultureInfo.InvariantCulture, $"the game of {Made.ToLocalTime():d MMMM yyyy, HH:mm}");

    /// <summary>Reads all of a built content folder.</summary>
    public static ShippedContent Of(string folder) {
        var content = new ShippedContent(
            File.ReadAllText(Path.Combine(folder, ContentTree.DigestFile)).Trim(), VersionOf(folder),
                ContentTree.TimeOf(folder), File.ReadAllText(Path.Combine(folder, PatchKey.FileName)));
        foreach (var file in GameFiles.In(Path.Combine(folder, "VFS"))) content.files[Packed + file.Name] = $"{DigestOf(file.Read())} {file.Place}";
        foreach (string name in ContentTree.FilesIn(folder))
            if (!name.StartsWith(Packed, StringComparison.Ordinal)) content.files[name] = ContentTree.DigestOf(Path.Combine(folder, name));
        content.offered.AddRange(Client.Scripts.ScriptNames.OfferedIn(Path.Combine(folder, ContentTree.ScriptNamesFile)));
        return content;
    }

    public static uint VersionOf(string folder) {
        string text = File.ReadAllText(Path.Combine(folder, Path.GetFileName(Vexmoor.AppConst.ResVersionPath))).Trim();
        return uint.TryParse(text.Split('.')[0], NumberStyles.None, CultureInfo.InvariantCulture, out uint number)
            ? number : throw new InvalidDataException($"{folder} has no version: {text}");
    }

    /// <summary>It has the same file in the same pack. One that has moved to another pack comes too: the new index would look for it there.</summary>
    public bool Has(GameFile file) => files.GetValueOrDefault(Packed + file.Name) == $"{DigestOf(file.Read())} {file.Place}";

    /// <summary>It has a file by its path in the content folder, with the same content.</summary>
    public bool Has(string name, string file) => files.TryGetValue(name, out string? digest) && digest == ContentTree.DigestOf(file);

    static string DigestOf(byte[] data) => Sha256Util.ToHex(Sha256Util.Hash(data));

    // ---- as a text: tree, version, time and key, then a line for each file, and for each class without a file's name ----

    public void Write(string path) => File.WriteAllText(path, string.Join('\n', (string[])[
        Tree, Version.ToString(CultureInfo.InvariantCulture), Made.ToString("O", CultureInfo.InvariantCulture),
        Key.Replace("\n", "\\n", StringComparison.Ordinal),
        .. files.OrderBy(static file => file.Key, StringComparer.Ordinal).Select(static file => $"{file.Key}\t{file.Value}"),
        .. offered.Select(static line => "\t" + line)]));

    public static ShippedContent Read(string path) {
        try {
            string[] lines = File.ReadAllLines(path);
            var content = new ShippedContent(
                lines[0], uint.Parse(lines[1], CultureInfo.InvariantCulture),
                DateTime.Parse(lines[2], CultureInfo.InvariantCulture, DateTimeStyles.RoundtripKind),
                lines[3].Replace("\\n", "\n", StringComparison.Ordinal));
            foreach (string line in lines.AsSpan(4))
                if (line.StartsWith('\t')) content.offered.Add(line[1..]);
                else content.files[line[..line.IndexOf('\t')]] = line[(line.IndexOf('\t') + 1)..];
            return content;
        } catch (Exception e) when (e is FormatException or IndexOutOfRangeException or ArgumentException) {
            throw new InvalidDataException($"{path} is damaged: put a copy of it back, or take it away");
        }
    }
}
