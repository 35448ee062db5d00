using System.IO.Enumeration;

namespace Tq5.Security;

/// <summary>Finds out what the patch folder holds. Links are told of, and never followed.</summary>
public static class PatchTreeAudit {
    public const string LinkPrefix = "!link!/";

    static readonly int[] waitsMs = [0, 50, 100];
    static readonly EnumerationOptions everything = new() { AttributesToSkip = 0, IgnoreInaccessible = false, RecurseSubdirectories = true };
    static readonly EnumerationOptions oneFolder = new() { AttributesToSkip = 0, IgnoreInaccessible = false };

    /// <summary>Everything below a folder, which may be missing.</summary>
    public static List<TreeEntry> Walk(string root) {
        if (!Directory.Exists(root)) return [];
        int start = AbsoluteOf(root).Length + 1;
        // One look at each file: this is most of what a start takes whose files are all proven.
        return [.. new FileSystemEnumerable<TreeEntry>(AbsoluteOf(root), (ref FileSystemEntry entry) => EntryOf(ref entry, start), everything) {
            ShouldIncludePredicate = static (ref FileSystemEntry entry) => !entry.IsDirectory || IsLink(ref entry),
            ShouldRecursePredicate = static (ref FileSystemEntry entry) => !IsLink(ref entry)
        }];
    }

    static bool IsLink(ref FileSystemEntry entry) => entry.Attributes.HasFlag(FileAttributes.ReparsePoint);

    static TreeEntry EntryOf(ref FileSystemEntry entry, int start) {
        string path = entry.ToFullPath()[start..].Replace('\\', '/');
        if (!IsLink(ref entry)) return new(path, entry.Length, entry.LastWriteTimeUtc.UtcTicks);
        return new($"{LinkPrefix}{path}{(entry.IsDirectory ? "/" : "")}", -1, 0);
    }

    /// <summary>A file or a link to one; none for folders and for what isn't there.</summary>
    public static TreeEntry? StatEntry(string fullPath, string relativePath) => EntryOf(new(fullPath), relativePath);

    /// <summary>None when there is no such file or folder.</summary>
    public static FileAttributes? TryGetAttributes(string path) {
        try { return File.GetAttributes(path); } catch (Exception e) when (e is FileNotFoundException or DirectoryNotFoundException) { return null; }
    }

    static bool IsLink(FileSystemInfo info) => (int)info.Attributes != -1 && info.Attributes.HasFlag(FileAttributes.ReparsePoint);

    static TreeEntry? EntryOf(FileInfo file, string relativePath) {
        if (IsLink(file)) return new(LinkPrefix + relativePath, -1, 0);
        try { return file.Exists ? new(relativePath, file.Length, file.LastWriteTimeUtc.Ticks) : null; }
        catch (Exception e) when (e is FileNotFoundException or DirectoryNotFoundException) { return null; }
    }

    /// <summary>
    /// Some file systems leave files out of a listing that do exist. Those of the given paths that can be found under exactly that name after all.
    /// </summary>
    public static List<TreeEntry> ConfirmMembers(string root, IReadOnlyCollection<string> relPaths) {
        var confirmed = new List<TreeEntry>();
        var pending = relPaths.ToList();
        root = AbsoluteOf(root);
        foreach (int wait in waitsMs) {
            if (pending.Count == 0) break;
            if (wait > 0) Thread.Sleep(wait);
            var names = new Dictionary<string, HashSet<string>>();
            pending.RemoveAll(path => {
                string full = Path.Combine(root, path.Replace('/', Path.DirectorySeparatorChar));
                if (StatEntry(full, path) is not { Size: >= 0 } entry) return true;         // it isn't there, and waiting for it would slow down every start
                string folder = Path.GetDirectoryName(full)!;
                if (!names.TryGetValue(folder, out var listed)) names.Add(folder, listed = NamesIn(folder));
                if (!listed.Contains(Path.GetFileName(full))) return false;
                confirmed.Add(entry);
                return true;
            });
        }
        return confirmed;
    }

    static HashSet<string> NamesIn(string folder) {
        var names = new HashSet<string>(StringComparer.Ordinal);
        try { foreach (string file in Directory.EnumerateFiles(folder, "*", oneFolder)) names.Add(Path.GetFileName(file)); }
        catch (Exception e) when (e is IOException or UnauthorizedAccessException) { names.Clear(); }
        return names;
    }

    /// <summary>Compares what was found with the list, and with the names that the program has on record.</summary>
    public static TreeAuditResult Audit(PatchManifest manifest, IEnumerable<TreeEntry> onDisk, IEnumerable<string>? registered) {
        var result = new TreeAuditResult();
        var anyCase = manifest.Members.Select(static member => member.Path).ToHashSet(StringComparer.OrdinalIgnoreCase);
        var seen = new HashSet<string>(StringComparer.Ordinal);
        foreach (var (path, size, _) in onDisk) {
            if (path.StartsWith(LinkPrefix, StringComparison.Ordinal)) result.UnlistedToDelete.Add(path);
            else if (path is PatchPathRules.ManifestFileName or PatchPathRules.SignatureFileName) continue;
            else if (manifest.TryGet(path, out var member)) {
                seen.Add(path);
                if (size != member.Size) result.SizeMismatch.Add(member);
            } else if (anyCase.Contains(path) || PatchPathRules.IsManifestFile(path)) result.CaseConflicts.Add(path);
            else if (!PatchPathRules.IsEngineLocal(path)) result.UnlistedToDelete.Add(path);
        }
        result.Absent.AddRange(manifest.Members.Where(member => !seen.Contains(member.Path)));
        result.RegisteredUnlisted.AddRange((registered ?? []).Where(name => !manifest.Contains(name)));
        return result;
    }

    static string AbsoluteOf(string root) => Path.TrimEndingDirectorySeparator(Path.GetFullPath(root));
}
