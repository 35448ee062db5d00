/*
 * Turns imported files into a game folder: Lua scripts into "Recovery"; bundles, plain files and
 * the index that finds them into "VFS". Check has to run first, as it fills the content that Write
 * then reads. Write hashes its input, passes over whichever half hasn't changed, and leaves the
 * rest to WriteScripts and WriteFiles. For "VFS", assets are grouped into stored files and these
 * get room in packs, while records of them are collected. The index lists come after that, since
 * they are made from these records.
 */
using System.Globalization;
using System.Security.Cryptography;
using System.Text;
using Client.Content;
using Client.Game;
using Client.Scripts;
using Engine;
using Engine.Assets;
using Engine.Graphics;
using Engine.Scenes;
using Engine.UI;
using Format;
using Vexmoor;

namespace Builder;

/// <summary>
/// Stores a part of the content, the folder "game", the way the resource runtime reads it: an index, packs, and single files, below "VFS". What
/// the game refers to in other folders comes along. Scripts go to "Recovery".
/// </summary>
sealed class GameBuild(string target, string root) {
    /// <summary>
    /// 268,435,456 bytes, compared with the summed lengths of the sources, not with what the pack
    /// takes up once written.
    /// </summary>
    const long LargestPack = 256 << 20;
    const string Scripts = GameContent.Scripts;

    /// <summary>
    /// Filled by WriteEmpty and copied into the index by the private Write, so the empty bundles
    /// must be made before that copy.
    /// </summary>
    readonly List<IndexRecord> emptyBundles = [];
    /// <summary>
    /// Holds no assets until Check replaces it; a Write without a Check would find nothing but
    /// scripts to store.
    /// </summary>
    GameContent content = new([], root);

    List<GameAsset> Assets => content.Assets;

    /// <summary>What keeps it from being written.</summary>
    public List<Fault> Check(List<Imported> imported) {
        // Gathering finds faults of its own. Those of scripts and fonts are added to the same
        // list, so the caller gets them all at once.
        content = new(imported, root);
        foreach (var script in ScriptsIn(imported)) CheckScript(script);
        // The first font keeps the layer and the others are reported. WriteGlyphs holds one table
        // for a layer, so a second font would replace the glyphs of the first.
        foreach (var same in PrebakedFonts().GroupBy(static f => f.Layer, static f => f.Font.Source.Path))
            foreach (string other in same.Skip(1))
                content.Faults.Add(new(other, 1, $"{same.First()} has the \"prebakedLayer\" {same.Key}, too: each font needs its own"));
        return content.Faults;
    }

    /// <summary>After a check that found nothing. What hasn't changed isn't written again.</summary>
    public void Write(List<Imported> imported, SoundBuild sounds) {
        if (Assets.Count == 0 && !imported.Exists(static i => i.Path.StartsWith(Scripts, StringComparison.Ordinal))) return;
        // Scripts change most often, and nothing else has them in it but for the choice of sounds.
        var packed = Assets.Select(static a => a.Source.Path).ToHashSet();
        // A file below "scripts/" that the game's assets also use counts with the files, as its
        // content goes into "VFS".
        bool IsScript(ImportedAsset a) => a.Path.StartsWith(Scripts, StringComparison.Ordinal) && !packed.Contains(a.Path);
        var all = imported.SelectMany(static i => i.Assets).ToLookup(IsScript);
        string scripts = KeyOf(all[true], ""), keyFile = Path.Combine(target, "game.list");
        // An input of the second hash besides the assets: when sounds.Hears is set, a changed
        // script alters this key too, and "VFS" is written again along with "Recovery".
        string files = KeyOf(all[false], sounds.Hears == null ? sounds.Key : sounds.Key + scripts);       // scripts say which sounds go along
        string[] before = File.Exists(keyFile) ? File.ReadAllLines(keyFile) : [""];
        // The first line of the key file is "scripts-hash files-hash", so its start tells about
        // one half and its end about the other. The folder is looked for as well: if someone
        // deleted it, an equal hash must not keep it from being made again.
        bool hasScripts = before[0].StartsWith(scripts, StringComparison.Ordinal) && Directory.Exists(Path.Combine(target, "Recovery"));
        bool hasFiles = before[0].EndsWith(files, StringComparison.Ordinal) && Directory.Exists(Path.Combine(target, "VFS"));
        if (hasScripts && hasFiles) return;
        Directory.CreateDirectory(target);
        // If the build stops midway, the next one finds no hashes and writes both halves again.
        File.Delete(keyFile);                           // until all is there
        if (!hasScripts) WriteScripts(imported);
        if (!hasFiles) WriteFiles(imported, sounds);
        // With the names behind the keys, for tools.
        var names = Assets.SelectMany(static a => new[] { a.Name, a.File }).Concat(["tqshaders", "tqfonts", CustomTMPConst.DataShortName])
            .Where(static n => n.Length > 0).Distinct().Select(static n => $"{MurmurHash.GetLowerHashCode(n):x16} {n}");
        // The names come from the assets in "VFS", so when only scripts have changed, the lines
        // read before the deletion are still right and are taken over.
        File.WriteAllLines(keyFile + ".new", [$"{scripts} {files}", .. hasFiles ? before.Skip(1) : names]);
        File.Move(keyFile + ".new", keyFile);           // whole or not at all
    }

    void WriteFiles(List<Imported> imported, SoundBuild sounds) {
        if (imported.SelectMany(static i => i.Assets).FirstOrDefault(static a => a.Path == "builtin/AppVersion.txt") is { } version)
            File.WriteAllBytes(Path.Combine(target, Path.GetFileName(AppConst.ResVersionPath)), version.Data());
        var files = new StoredFiles(Path.Combine(target, "VFS"), Path.Combine(target, "vfs.list"));
        Write(files, content.Needs(), [.. sounds.CopyTo(files), .. FilmImporter.CopyTo(files, imported)]);
    }

    /// <summary>
    /// Covers path, kind and content hash in the order given, so a renamed, added, removed or moved
    /// entry changes the key just as new content does.
    /// </summary>
    static string KeyOf(IEnumerable<ImportedAsset> assets, string sounds) {
        var all = new StringBuilder($"17 {StoredForms.Records}\n{sounds}\n");       // rises when the files are written otherwise
        foreach (var asset in assets) all.Append($"{asset.Path}\t{asset.Kind}\t{asset.Hash}\n");
        return Convert.ToHexString(SHA256.HashData(Encoding.UTF8.GetBytes(all.ToString())));
    }

    // Half a build must not be read: the old folder stays until the new one is whole.
    void Replace(string name, Action<string> write) {
        // A ".new" folder left by a run that failed is thrown away first, or its stale files would
        // end up in the result. If it stops between deleting and moving, the folder is missing and
        // Write makes it again.
        string folder = Path.Combine(target, name), made = folder + ".new";
        if (Directory.Exists(made)) Directory.Delete(made, true);
        Directory.CreateDirectory(made);
        write(made);
        if (Directory.Exists(folder)) Directory.Delete(folder, true);
        Directory.Move(made, folder);
    }

    static IEnumerable<ImportedAsset> ScriptsIn(List<Imported> imported) =>
        imported.SelectMany(static i => i.Assets)
            .Where(static a => a.Path.StartsWith(Scripts, StringComparison.Ordinal) && a.Path.EndsWith(".lua", StringComparison.Ordinal));

    // Lua names place and fault: "bay.gulls:12: '=' expected".
    void CheckScript(ImportedAsset script) {
        // Compiled only to see whether it throws. The name is the path without folder and ending:
        // "scripts/bay/gulls.lua" gives "bay/gulls".
        try { ScriptPayloads.Compile(script.Path[Scripts.Length..^".lua".Length], script.Data()); } catch (LuaException e) {
            string[] parts = e.Message.Split(':', 3);
            // The single & is needed: with && the compiler couldn't be sure that "line" is
            // assigned. Without a second part, TryParse gets null and returns false.
            bool hasLine = parts.Length == 3 & int.TryParse(parts.ElementAtOrDefault(1), NumberStyles.None, CultureInfo.InvariantCulture, out int line);
            content.Faults.Add(new(script.Path, hasLine ? line : 1, hasLine ? parts[2].Trim() : e.Message));
        }
    }

    void WriteScripts(List<Imported> imported) => Replace("Recovery", folder => {
        ScriptPayloads.Write(folder, Product.Identifier, ScriptsIn(imported).Select(static a => (a.Path[Scripts.Length..], a.Data())));
        var all = imported.SelectMany(static i => i.Assets).Where(static a => a.Path.StartsWith(Scripts, StringComparison.Ordinal));
        // Whatever isn't Lua is copied unchanged, to the same place below the folder that it has
        // below "scripts/".
        foreach (var asset in all.Except(ScriptsIn(imported))) {
            string file = Path.Combine(folder, asset.Path[Scripts.Length..]);
            Directory.CreateDirectory(Path.GetDirectoryName(file)!);
            File.WriteAllBytes(file, asset.Data());
        }
    });

    // ---- writing ----

    /// <summary>A file of the game that may go into a pack. Its key changes with its content.</summary>
    readonly record struct Packed(ulong Name, string Key, long MostBytes, Func<byte[]> Data);

    void Write(StoredFiles to, Dictionary<string, List<string>> needs, List<string> others) {
        // Must come before the next line, which copies the records that WriteEmpty adds.
        foreach (string always in new[] { "tqshaders", "tqfonts" }) if (!Assets.Exists(a => a.File == always)) WriteEmpty(to, always);
        var bundles = new List<IndexRecord>(emptyBundles);
        var files = new List<IndexRecord>();
        var packages = new SortedDictionary<ushort, (string Key, List<string> Files)>();
        var packs = new Dictionary<(string Pack, bool IsBundle, ushort Package), List<Packed>>();
        // A variant has the file name of its plain form but another package, so the two become
        // separate stored files with the same name hash.
        var byFile = Assets.GroupBy(static a => (a.File, a.Package, a.IsBundle));
        // Where no variant fits, the game takes the first record: that of the plain file.
        var plainFirst = byFile.OrderBy(static f => f.First().IsVariant);
        // False sorts before true, which puts plain files first. Name and package then settle the
        // order, so that the filling of packs doesn't hang on the order of import.
        foreach (var file in plainFirst.ThenBy(static f => f.Key.File, StringComparer.Ordinal).ThenBy(static f => f.Key.Package)) {
            // Equal keys for file and pack mean that the file lies on its own. Only a file that
            // isn't loose gets the hash of a pack instead, and the test further down relies on
            // this.
            ulong key = MurmurHash.GetLowerHashCode(file.Key.File), pack = key;
            // The content is a function, so that no bundle is built before its pack or file is
            // really written.
            var packed = new Packed(key, KeyOf(file), file.Sum(static a => (long)a.Source.Length),
                () => file.Key.IsBundle ? BundleOf(key, file) : file.First().Source.Data());
            if (!file.First().IsLoose) {
                var (name, room) = RoomIn(packs, file.First().Pack, file.Key.IsBundle, file.Key.Package, packed.MostBytes);
                pack = MurmurHash.GetLowerHashCode(name);
                room.Add(packed);
            }
            // File, pack and package are the same for all assets of the group, so the first record
            // gives the name for all.
            string? stored = null;
            foreach (var asset in file.Where(static a => a.Name.Length > 0)) {
                var record = new IndexRecord(MurmurHash.GetLowerHashCode(asset.Name), asset.Type, asset.Package, key, pack);
                (asset.IsBundle ? bundles : files).Add(record);
                stored ??= FileNameOf(record, asset.IsBundle);
            }
            // Without a named asset there is no record. In a pack, such a file is still stored; it
            // just isn't listed here.
            if (stored == null) continue;
            if (pack == key) to.Put(stored, packed.Key, path => File.WriteAllBytes(path, packed.Data()));
            if (file.First().PackageKey.Length == 0) continue;
            if (!packages.TryGetValue(file.Key.Package, out var package)) packages.Add(file.Key.Package, package = (file.First().PackageKey, []));
            package.Files.Add(stored);
        }
        // Adds a record to "files", so it has to run before the index is written.
        WriteGlyphs(to, files);
        foreach (var ((name, isBundle, package), held) in packs) {
            // Packs of different packages can share a name, and the package number, mixed into the
            // low 16 bits, keeps their files apart. For package 0 it is the plain hash.
            string file = $"{MurmurHash.GetLowerHashCode(name) ^ package:x}.{(isBundle ? "bundle" : "bytes")}";
            // Made from the names and keys of what the pack holds, in order: one changed, added or
            // missing file gives the whole pack a new key.
            string key = HashOf(string.Join('\n', held.Select(static f => $"{f.Name} {f.Key}")));
            to.Put(file, key, path => PackFiles.WritePack(path, held.ConvertAll(static f => (f.Name, f.Data()))));
        }
        to.Put(AssetMetaMapper.FileName, null, path => PackFiles.WriteIndex(path, bundles, files, others));
        // The launcher gets records of its own bundle and all that this needs, but only those of
        // the base package, no variants.
        var launcher = content.LauncherBundles(needs).Select(MurmurHash.GetLowerHashCode).ToHashSet();
        to.Put(LauncherAssetInfo.FileName, null, path =>
            PackFiles.WriteRecords(path, [.. bundles.Where(b => launcher.Contains(b.File) && b.Package == GameAsset.Base)]));
        to.Put(Tq5Manifest.FileName, null, path => PackFiles.WriteManifest(path, [
            .. needs.Select(static n => (MurmurHash.GetLowerHashCode(n.Key), n.Value.Select(MurmurHash.GetLowerHashCode).ToArray()))
        ]));
        to.Put(DynamicResManager.PackagesName, null, path =>
            PackFiles.WritePackages(path, [.. packages.Select(static p => (p.Key, p.Value.Key, p.Value.Files))]));
        // All of them come with this game. One that is to come later is taken out of the list, and its files out of the folder.
        to.Put(DynamicResManager.BuiltInName, null, path =>
            File.WriteAllText(path, string.Join('\n', new ushort[] { 0, GameAsset.Base }.Concat(packages.Keys))));
        // No Put writes this file. WriteRecords makes it, and reads the one from before to reuse
        // the records of what isn't new. It comes last because it goes through the index and packs
        // stored above.
        to.Keep(PatchMetaContainer.BuiltInFileName);
        to.Take(GameFiles.WriteRecords);
    }

    /// <summary>
    /// Besides the content, this takes in what shapes the stored bytes: paths, names, kind and
    /// compression.
    /// </summary>
    static string KeyOf(IEnumerable<GameAsset> file) =>
        HashOf(string.Join('\n', file.Select(static a => $"{a.Path}\t{a.Source.Path}\t{a.Name}\t{a.Source.Kind}\t{a.Source.Compress}\t{a.Source.Hash}")));

    // The number rises when files are written otherwise.
    static string HashOf(string text) => Convert.ToHexString(SHA256.HashData(Encoding.UTF8.GetBytes("1\n" + text)), 0, 16);

    // One pack for each folder and package, and more when it grows large.
    static (string Name, List<Packed> Content) RoomIn(
        Dictionary<(string, bool, ushort), List<Packed>> packs, string folder, bool isBundle, ushort package, long bytes) {
        // Tries the packs from the first one on, so a later small file can fill a gap. With 200,
        // 100 and 50 MiB, the first goes to pack 1, the second to pack 2, and the third to pack 1
        // again, as 250 is within 256.
        for (int i = 1; ; i++) {
            string name = $"{folder}_{(isBundle ? "bundles" : "files")}{i}";
            if (!packs.TryGetValue((name, isBundle, package), out var content)) packs.Add((name, isBundle, package), content = []);
            // An empty pack takes a file of any size; otherwise one above the limit would make
            // this loop run on without end. The caller adds the file, which the next sum counts
            // on.
            if (content.Count == 0 || content.Sum(static f => f.MostBytes) + bytes <= LargestPack) return (name, content);
        }
    }

    static string FileNameOf(IndexRecord record, bool isBundle) {
        // The name is worked out by the runtime's own classes from the hashes, so it agrees with
        // what they look for.
        StoredFileMeta meta = isBundle ? new BundleFileMeta() : new BytesFileMeta();
        (meta.FileNameHash, meta.VFSNameHash, meta.DynamicResId) = (record.File, record.Pack, record.Package);
        return meta.FileName;
    }

    // Assets go by their keys in there, scenes by their names.
    static byte[] BundleOf(ulong key, IEnumerable<GameAsset> assets) {
        var writer = new BundleWriter(key.ToString("x"));
        foreach (var asset in assets) {
            bool isScene = asset.Source.Kind == nameof(Scene);
            // An asset without a name can't be asked for by key, so it goes by its path. GameCheck
            // looks for the same hexadecimal form of the key.
            string name = isScene ? Path.GetFileNameWithoutExtension(asset.Name)
                : asset.Name.Length == 0 ? asset.Path : MurmurHash.GetLowerHashCode(asset.Name).ToString("x");
            var type = isScene ? typeof(Scene) : StoredType.FindClass(asset.Source.Kind, typeof(Asset))!;
            writer.Add(asset.Path, name, type, DataOf(asset), asset.Source.Compress);
        }
        var data = new MemoryStream();
        writer.Save(data);
        return data.ToArray();
    }

    // What was made of one file may refer to each other by the path of that file.
    static byte[] DataOf(GameAsset asset) {
        byte[] data = asset.Source.Data();
        // Only sprites and atlases stored under another path than their source need changing. For
        // a source "a/x.png#one" stored as "b/x.png#one", "a/x.png" becomes "b/x.png" throughout
        // the text.
        if (asset.Path == asset.Source.Path || asset.Source.Kind is not (nameof(Sprite) or nameof(SpriteAtlas))) return data;
        return Encoding.UTF8.GetBytes(Encoding.UTF8.GetString(data).Replace(asset.Source.Path.Split('#')[0], asset.Path.Split('#')[0]));
    }

    /// <summary>
    /// A font can be among the assets several times, as a copy in a variant for one, and would then
    /// clash with itself in Check. Without "prebakedLayer" the layer is -1, which the filter drops.
    /// </summary>
    IEnumerable<(int Layer, GameAsset Font)> PrebakedFonts() =>
        Assets.Where(static a => a.Source.Kind == nameof(Font)).DistinctBy(static a => a.Source.Path)
            .Select(static a => (Layer: ContentNode.Read(a.Source.Path, a.Source.Data()).Get("prebakedLayer")?.Int ?? -1, a)).Where(static f => f.Layer >= 0);

    // Characters that fonts have drawn beforehand, by the layer that each font names.
    void WriteGlyphs(StoredFiles to, List<IndexRecord> files) {
        // Sorted, so that the last key is the highest layer, which sets the length of the list
        // below.
        var layers = new SortedDictionary<int, GlyphTable>();
        foreach (var (layer, font) in PrebakedFonts())
            if (Assets.Find(a => a.Source.Path == font.Source.Path + "#prebaked") is { } glyphs) layers[layer] = GlyphTable.Read(glyphs.Source.Data());
        if (layers.Count == 0) return;
        ulong key = MurmurHash.GetLowerHashCode(CustomTMPConst.DataShortName);
        var record = new IndexRecord(key, ZkAsset.LoadType.MMapFile, GameAsset.Base, key, key);
        files.Add(record);
        // The place in the list is the layer, so gaps get an empty table: layers 0 and 2 give
        // three entries, the middle one without characters.
        to.Put(FileNameOf(record, false), null, path => File.WriteAllBytes(path, DataFileWriter.Write(new CustomTMP_CoreManifest.Source {
            fontAssets = [.. Enumerable.Range(0, layers.Keys.Last() + 1).Select(layer =>
                new CustomTMP_TMPFontAssetData.Source { glyphTable = Characters(layers.GetValueOrDefault(layer)) })]
        })));
    }

    /// <summary>
    /// A missing table gives an empty dictionary. Code points must be unique within a font, as
    /// ToDictionary throws on a second one.
    /// </summary>
    static Dictionary<uint, CustomTMP_TMPCharacterUnionData.Source> Characters(GlyphTable? table) =>
        (table?.Glyphs ?? []).ToDictionary(static g => (uint)g.CodePoint, static g => new CustomTMP_TMPCharacterUnionData.Source {
            characterData = new() { scale = 1 },
            glyphData = new() {
                index = (uint)g.Index, scale = g.Scale,
                glyphRect = new() { x = g.Area.X, y = g.Area.Y, width = g.Area.Width, height = g.Area.Height },
                metrics = new() {
                    width = g.Width, height = g.Height,
                    horizontalBearingX = g.BearingX, horizontalBearingY = g.BearingY, horizontalAdvance = g.Advance
                }
            }
        });

    // The runtime loads it at its start, whether the game has such assets or not.
    void WriteEmpty(StoredFiles to, string name) {
        ulong key = MurmurHash.GetLowerHashCode(name);
        // The same key for file and pack stores it on its own, outside the packs.
        var record = new IndexRecord(key, ZkAsset.LoadType.AssetBundle, GameAsset.Base, key, key);
        emptyBundles.Add(record);
        to.Put(FileNameOf(record, true), HashOf(name), path => File.WriteAllBytes(path, BundleOf(key, [])));
    }
}
