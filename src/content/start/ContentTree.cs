using System.Buffers;
using System.Globalization;
using System.Security.Cryptography;
using System.Text;

namespace Client.Content;

/// <summary>The list of all content files with their sizes and digests, and its own digest: what installed content is checked against.</summary>
public static class ContentTree {
    const string ListFile = "Recovery/content-tree.txt";
    public const string DigestFile = "Recovery/rodavadezov-tree.sha256", ArchiveDigestFile = "Recovery/rodavadezov-archive.sha256";

    /// <summary>What scripts can have of the program with which the content was built.</summary>
    public const string ScriptNamesFile = "Recovery/script-names.txt";

    // The files have other times in each copy.
    const string TimeFile = "Recovery/made.txt";

    /// <summary>One file, by its path in the content folder.</summary>
    public readonly record struct Entry(string Digest, long Size, string Path);

    /// <summary>Reads the list. Throws when it isn't there, or is not the one that has this digest.</summary>
    public static List<Entry> Read(string root, string digest) {
        byte[] list = File.ReadAllBytes(Path.Combine(root, ListFile));
        if (Convert.ToHexStringLower(SHA256.HashData(list)) != digest) throw new InvalidDataException($"{ListFile} is damaged");
        return [.. Encoding.UTF8.GetString(list).Split('\n', StringSplitOptions.RemoveEmptyEntries).Select(static line => {
            string[] parts = line.Split(' ', 3);
            return new Entry(parts[0], long.Parse(parts[1], CultureInfo.InvariantCulture), parts[2]);
        })];
    }

    /// <summary>
    /// The names on the list, or those below a folder without it; none where content has no list. A newer game may have been copied over an older one:
    /// what isn't named is a file of that, and nobody reads it.
    /// </summary>
    public static HashSet<string>? NamesIn(string root, string folder = "") {
        string list = Path.Combine(root, ListFile);
        try {
            return !File.Exists(list) ? null
                : [.. File.ReadLines(list).Select(static line => line.Split(' ', 3)[^1])
                    .Where(name => name.StartsWith(folder, StringComparison.Ordinal)).Select(name => name[folder.Length..])];
        } catch (Exception e) when (e is IOException or UnauthorizedAccessException) {
            AssetLogger.ReleaseLogError($"{list}: {e.Message}");
            return [];
        }
    }

    /// <summary>The files of a built game by their names: those on its list, or all where it has none.</summary>
    public static IEnumerable<string> FilesIn(string root) =>
        NamesIn(root)?.Where(name => File.Exists(Path.Combine(root, name)))
            ?? Directory.EnumerateFiles(root, "*", SearchOption.AllDirectories).Select(file => Path.GetRelativePath(root, file).Replace('\\', '/'));

    /// <summary>One of these lists itself.</summary>
    public static bool IsOwn(string path) => path is ListFile or DigestFile or ArchiveDigestFile or TimeFile or ScriptNamesFile;

    /// <summary>When the content was built.</summary>
    public static DateTime TimeOf(string root) =>
        Path.Combine(root, TimeFile) is var file && File.Exists(file)
            && DateTime.TryParse(File.ReadAllText(file), CultureInfo.InvariantCulture, DateTimeStyles.RoundtripKind, out var made)
                ? made : File.GetLastWriteTimeUtc(Path.Combine(root, DigestFile));

    public static string DigestOf(string file) {
        using var from = File.OpenHandle(file, options: FileOptions.SequentialScan);
        using var hash = IncrementalHash.CreateHash(HashAlgorithmName.SHA256);
        byte[] part = ArrayPool<byte>.Shared.Rent(1 << 16);                 // a stream would be read in pieces of four kilobytes
        for (long at = 0; RandomAccess.Read(from, part, at) is > 0 and var got; at += got) hash.AppendData(part, 0, got);
        ArrayPool<byte>.Shared.Return(part);
        return Convert.ToHexStringLower(hash.GetHashAndReset());
    }

    /// <summary>
    /// For the content builder: writes list and digests of what lies in the folder now.
    /// With a file of notes, only what has changed since the last time is read.
    /// </summary>
    public static void Write(string root, string? notes = null) {
        var known = notes != null && File.Exists(notes)
            ? File.ReadLines(notes).Select(static line => line.Split('\t'))
                .Where(static parts => parts is [_, { Length: 64 }])
                .ToDictionary(static parts => parts[0], static parts => parts[1])
            : [];
        string[] files = [.. Directory.EnumerateFiles(root, "*", SearchOption.AllDirectories).Select(f => Path.GetRelativePath(root, f).Replace('\\', '/'))
            .Where(f => !IsOwn(f) && !f.EndsWith(".list", StringComparison.Ordinal)).Order(StringComparer.Ordinal)];
        string[] lines = new string[files.Length], noted = new string[files.Length];
        Parallel.For(0, files.Length, i => {
            var file = new FileInfo(Path.Combine(root, files[i]));
            string state = string.Create(CultureInfo.InvariantCulture, $"{files[i]} {file.Length} {file.LastWriteTimeUtc.Ticks}");
            string digest = known.GetValueOrDefault(state) ?? DigestOf(file.FullName);
            noted[i] = $"{state}\t{digest}";
            lines[i] = string.Create(CultureInfo.InvariantCulture, $"{digest} {file.Length} {files[i]}\n");
        });
        byte[] list = Encoding.UTF8.GetBytes(string.Concat(lines));
        string digest = Convert.ToHexStringLower(SHA256.HashData(list));
        Directory.CreateDirectory(Path.Combine(root, "Recovery"));
        File.WriteAllBytes(Path.Combine(root, ListFile), list);
        File.WriteAllText(Path.Combine(root, DigestFile), digest);
        File.WriteAllText(Path.Combine(root, TimeFile), DateTime.UtcNow.ToString("O", CultureInfo.InvariantCulture));
        if (notes != null) File.WriteAllLines(notes, noted);
        File.WriteAllText(Path.Combine(root, ArchiveDigestFile), digest);       // no archive of its own is delivered
    }
}
