using System.Globalization;
using System.IO.Compression;
using System.Text;
using Builder;
using Client.Content;
using Client.Game;
using Client.Scripts;
using Tq5.Security;

namespace Delivery;

/// <summary>
/// Makes a delta patch: everything in which a new build differs from the game that players have, in packages, with the signed list
/// of it, and the feed that tells players' games of it. A server may offer the folder meanwhile: the feed is written last.
/// </summary>
sealed class PatchBuild(DeliveryTree tree, PatchKeys keys, ShippedContent shipped, string next) {
    const long LargestPackage = 256 << 20;
    const string Payload = "Recovery/LuaPayload/", ScriptSources = "scripts.bundle";     // the sources are for single scenes, without the game

    // They only say which scripts there are, and the patch has a list of its own.
    static readonly string[] lists = [.. new[] {
        RecoveryContentLayout.Active, RecoveryContentLayout.Bootstrap, RecoveryContentLayout.Identity, RecoveryContentLayout.Manifest
    }.Select(static name => "Recovery/" + name)];

    readonly string[] all = [.. ContentTree.FilesIn(next)];
    readonly SortedDictionary<string, GameFile> changed = new(StringComparer.Ordinal);

    /// <summary>What a patch can't change. Players need the whole new game for that.</summary>
    public List<string> Left { get; } = [];

    /// <summary>What its scripts say of the program, and that of these players doesn't have.</summary>
    public List<string> Missing { get; private set; } = [];

    /// <summary>How many files are in it.</summary>
    public int Count => changed.Count;

    public long Bytes { get; private set; }

    /// <summary>
    /// Gives the version that players get; none when they have all of it. Without a difference it takes back what an earlier patch has changed.
    /// Nothing is written when players would refuse it, or get only a part of the scripts.
    /// </summary>
    public string? Write(uint patch) {
        keys.MustFit(shipped.Key, shipped.Name);
        FindChangedFiles();
        FindChangedScripts();
        FindWhatIsLeft();
        if (changed.Count == 0 && !tree.HasChanges(shipped)) return null;
        CheckNames();
        string version = string.Create(CultureInfo.InvariantCulture, $"{shipped.Version}.{shipped.Version}.{patch}");
        string folder = tree.PackageFolder(shipped.Version, patch);
        if (Directory.Exists(folder)) Directory.Delete(folder, true);
        Directory.CreateDirectory(folder);
        try {
            var records = WriteFiles(folder, patch, out var members);
            byte[] list = Encoding.ASCII.GetBytes(ListOf(version, patch, members));
            WriteList(folder, records, patch, list);
            WriteRecords(folder, records);
            tree.WriteFeed(version, shipped.Tree);
            return version;
        } catch {
            Directory.Delete(Path.GetDirectoryName(folder)!, true);         // a full disk needs the room
            throw;
        }
    }

    /// <summary>The list that is signed, of what <see cref="MemberOf"/> gives for each file.</summary>
    public static string ListOf(string version, uint patch, IEnumerable<string> members) =>
        $$"""{"schema":"{{PatchManifest.SchemaV1}}","version":"{{version}}","patch":{{patch}},"members":[{{string.Join(",\n", members)}}]}""";

    public static string MemberOf(string name, byte[] data) =>
        $$"""{"path":"{{name}}","size":{{data.Length}},"sha256":"{{Sha256Util.ToHex(Sha256Util.Hash(data))}}"}""";

    void CheckNames() {
        string[] refused = [.. changed.Keys.Where(static name => !PatchPathRules.IsAllowed(name)),
            .. changed.Keys.GroupBy(static name => name, StringComparer.OrdinalIgnoreCase).SelectMany(static same => same.Skip(1))];
        if (refused.Length > 0)
            throw new InvalidDataException("Nothing was published, since players would refuse all of it. Names may only have letters from A to Z, digits and " +
                $"# + - . @ _, and must differ in more than large and small letters: {string.Join(", ", refused)}");
    }

    // ---- what is different ----

    void FindChangedFiles() { foreach (var file in GameFiles.In(Path.Combine(next, "VFS"))) if (!shipped.Has(file)) changed[file.Name] = file; }

    // Scripts are replaced by the last part of their name.
    void FindChangedScripts() {
        List<string> lost = [], came = [], stayed = [];
        var scripts = all.Where(static name => name.StartsWith(Payload, StringComparison.Ordinal) && name.EndsWith(".lua", StringComparison.Ordinal))
            .ToLookup(static name => Path.GetFileNameWithoutExtension(name).ToLowerInvariant());
        foreach (var same in scripts)
            foreach (string listed in same) {
                string path = listed[Payload.Length..], file = Path.Combine(next, listed);
                bool isSame = shipped.Has(listed, file);
                (isSame ? stayed : came).Add(path);
                if (isSame) continue;
                string name = $"LuaOverride/{same.Key}.lua";
                if (same.Count() > 1) lost.Add(path);
                else changed[name] = new(name, 0, name, () => File.ReadAllBytes(file));
            }
        if (lost.Count > 0)
            throw new InvalidDataException(
                "Nothing was published, since players would get only a part of the scripts. A patch replaces them by the last part of their names, " +
                $"so these need names that no script in another folder has: {string.Join(", ", lost)}");
        Missing = FindMissing(came, stayed);
    }

    // What scripts say that players have already was no trouble there.
    List<string> FindMissing(List<string> came, List<string> stayed) {
        string list = Path.Combine(next, ContentTree.ScriptNamesFile);
        if (shipped.ScriptNames.Count == 0 || !File.Exists(list)) return [];
        var missing = ScriptNames.Read(ScriptNames.OfferedIn(list)).Except(shipped.ScriptNames).ToHashSet();
        if (missing.Count == 0) return [];
        var said = ScriptNames.SaidIn(list);
        missing.IntersectWith(came.SelectMany(script => said.GetValueOrDefault(script, [])));
        missing.ExceptWith(stayed.SelectMany(script => said.GetValueOrDefault(script, [])));
        // "Tide.Level" says it all.
        return [.. missing.Where(name => !missing.Any(other => other[0] != '.' && (other.StartsWith(name + ".", StringComparison.Ordinal)
            || name[0] == '.' && other.EndsWith(name, StringComparison.Ordinal)))).Select(static name => name.TrimStart('.')).Order(StringComparer.Ordinal)];
    }

    void FindWhatIsLeft() {
        foreach (string file in all.Order(StringComparer.Ordinal)) {
            if (file.StartsWith("VFS/", StringComparison.Ordinal) || file.StartsWith(Payload, StringComparison.Ordinal)) continue;
            if (file.EndsWith(".list", StringComparison.Ordinal) || ContentTree.IsOwn(file) || lists.Contains(file) || file == ScriptSources) continue;
            string now = Path.Combine(next, file);
            if (shipped.Has(file, now)) continue;
            if (ContentBundles.IsReplaceable(file)) changed[file] = new(file, 0, file, () => File.ReadAllBytes(now));
            else Left.Add(file);
        }
    }

    // ---- what is written ----

    List<PatchMeta> WriteFiles(string folder, uint patch, out List<string> members) {
        members = [];
        var records = new List<PatchMeta>();
        FileStream? package = null;
        int packages = 0;
        try {
            foreach (var file in changed.Values) {
                byte[] data = file.Read();
                if (package == null || package.Position + data.Length > LargestPackage) {
                    package?.Dispose();
                    package = File.Create(Path.Combine(folder, string.Create(CultureInfo.InvariantCulture, $"p-{++packages:0000}.pkg")));
                }
                members.Add(MemberOf(file.Name, data));
                records.Add(In(package, GameFiles.RecordOf(file, data), patch));
                package.Write(data);
                Bytes += data.Length;
            }
        } finally { package?.Dispose(); }
        return records;
    }

    // In the package that sorts first: a game that has the new list, and is ended then, knows that what it has is of two patches.
    void WriteList(string folder, List<PatchMeta> records, uint patch, byte[] list) {
        using var package = File.Create(Path.Combine(folder, "p-0000.pkg"));
        foreach (var (name, data) in new[] { (PatchPathRules.ManifestFileName, list), (PatchPathRules.SignatureFileName, keys.Sign(list)) }) {
            records.Add(In(package, GameFiles.RecordOf(new(name, 0, name, () => data), data), patch));
            package.Write(data);
        }
    }

    static PatchMeta In(FileStream package, PatchMeta record, uint patch) {
        (record.PackageName, record.Offset, record.Version, record.PatchVersion) = (Path.GetFileName(package.Name), (uint)package.Position, patch, patch);
        return record;
    }

    static void WriteRecords(string folder, List<PatchMeta> records) {
        var all = new PatchMetaContainer("delivery");
        foreach (var record in records) all.AddData(record);
        string file = Path.Combine(folder, PatchMetaContainer.FileName), entry = file + ".temp";
        all.SaveToPath(entry);
        using (var archive = ZipFile.Open(file, ZipArchiveMode.Create)) archive.CreateEntryFromFile(entry, Path.GetFileName(entry));
        File.Delete(entry);
    }
}
