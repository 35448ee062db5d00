/*
 * Turns the source files below a root into assets and packs these into bundles. Run and Check
 * share Import, which has each file read by the first importer that takes it, or fetched from the
 * cache, and then checks references, sounds and names across files. A single fault keeps Run from
 * writing; otherwise sounds, game content and bundles follow, and WriteBundles leaves alone those
 * whose hash is unchanged. Importers work on several threads, so faults and notes are locked and
 * the counter is interlocked while they run. Faults gather in the instance, so take a new one for
 * each build.
 */
using System.Diagnostics;
using System.Security.Cryptography;
using System.Text;
using Engine;
using Engine.Assets;
using Engine.Graphics;
using Engine.Scenes;
using Tq5.Security;

namespace Builder;

/// <summary>
/// Packs a folder of source files into bundles. Only what has changed is imported and written again. With the folder of a program, only that goes in which
/// this and the first script can reach.
/// </summary>
sealed class ContentBuild(
    string root, string target, string cacheFolder, string typesKey, Action<string> tell, string game = "game/", string? onlyReached = null) {
    const string ListName = "bundles.list";             // beside the bundles: what each was made of

    // The first that takes a file gets it.
    IImporter[] importers = [];

    /// <summary>
    /// Asked for each file before its importer runs, and given each result without faults, so
    /// unchanged files cost no import.
    /// </summary>
    readonly ImportCache cache = new(root, cacheFolder);
    readonly SoundBuild sounds = new(root, cacheFolder, game);
    /// <summary>
    /// Faults stop the build and notes don't. Importing threads add to both under a lock; the
    /// checks that follow run on one thread and need none.
    /// </summary>
    readonly List<Fault> faults = [], notes = [];
    /// <summary>
    /// Counts only files made anew, not those found in the cache.
    /// </summary>
    int importedCount;

    /// <summary>What is wrong in what was built all the same.</summary>
    public IEnumerable<Fault> Notes => Sorted(notes);

    /// <summary>Empty when all is well; else no bundle was touched.</summary>
    public List<Fault> Run() {
        var clock = Stopwatch.StartNew();
        var build = new GameBuild(target, game);
        var imported = Import(build);
        // Must come before the first write below: what is in the target stays as it was, and the
        // caller gets the whole list at once.
        if (faults.Count > 0) return Sorted(faults);
        var all = ShaderList.AddTo(imported, cacheFolder, typesKey);
        int written = sounds.Write();
        build.Write(all, sounds);
        written += WriteBundles(all);
        // Silent when everything was up to date, so a line here means that something was really
        // made.
        if (importedCount + written > 0)
            tell($"content: {importedCount} of {imported.Count} files and {written} bundles made in {clock.Elapsed.TotalSeconds:0.0} s");
        return faults;
    }

    /// <summary>All that is wrong; writes no bundle.</summary>
    public List<Fault> Check() {
        // Files made on the way are kept in the cache, so a later Run finds that work done.
        Import(new GameBuild(target, game));
        return Sorted(faults);
    }

    /// <summary>
    /// The steps build on each other: names and the game's own check are looked at only while there
    /// is no fault, so they needn't cope with broken input.
    /// </summary>
    List<Imported> Import(GameBuild build) {
        var imported = ImportAll([.. SourceFiles()]);
        CheckReferences(imported);
        // Needs whole references to follow, hence only without faults. What can't be reached drops
        // out here, before sounds and names are checked; if Reach gives nothing, everything stays
        // in.
        if (faults.Count == 0 && onlyReached != null && Reach.From(imported, game, onlyReached) is { } reach) {
            (imported, sounds.Hears) = (reach.Files, reach.Hears);
            notes.AddRange(reach.Notes);
        }
        faults.AddRange(sounds.Check());
        notes.AddRange(sounds.Notes);
        // The sounds may add one more file of their own, which then has to pass the checks below
        // like the rest.
        if (faults.Count == 0 && sounds.Names() is { } names) imported.Add(names);
        if (faults.Count == 0) CheckNames(imported);
        if (faults.Count == 0) faults.AddRange(build.Check(imported));
        return imported;
    }

    /// <summary>
    /// Threads add faults in any order and two checks may find the same one, so they are told once
    /// each, sorted by file and line.
    /// </summary>
    static List<Fault> Sorted(List<Fault> found) => [.. found.Distinct().OrderBy(static f => f.File, StringComparer.Ordinal).ThenBy(static f => f.Line)];

    /// <summary>
    /// Paths are relative with forward slashes on each platform, as references and keys spell them.
    /// A part that starts with "." or ends with "~" leaves out the file at any depth:
    /// "art/.old/a.png" is skipped. The sorting makes the order of assets, and with it the hashes
    /// of bundles, the same on each run.
    /// </summary>
    IEnumerable<string> SourceFiles() =>
        Directory.EnumerateFiles(root, "*", SearchOption.AllDirectories).Select(f => Path.GetRelativePath(root, f).Replace('\\', '/'))
            .Where(static f => !f.Split('/').Any(static part => part.StartsWith('.') || part.EndsWith('~'))).OrderBy(static f => f, StringComparer.Ordinal);

    // ---- importing ----

    List<Imported> ImportAll(string[] files) {
        // The picture and atlas importers share this one plan. In the list that follows the order
        // decides, as the first taker wins: an importer for a narrow kind of file has to stand
        // before one that would take it too, and a file that none takes throws.
        var atlases = new AtlasPlan(root, files);
        importers = [
            new TextureArrayImporter(),
            new MeshFileImporter(),
            new MotionFileImporter(),
            new ShaderFileImporter(),
            new PictureImporter(atlases),
            new AtlasImporter(atlases),
            new FontFileImporter(),
            new SoundImporter(),
            new FilmImporter(),
            new GroundImporter(),
            new LevelImporter(),
            new WalkImporter(),
            new MapImporter(),
            new CellsImporter(),
            new MaskImporter(),
            new BonesImporter(),
            new PartImporter(),
            new StatesImporter(),
            new SheetsImporter(),
            new BakedImporter(),
            new ScriptImporter(),
            new AssetsImporter(),
            new PanelImporter(),
            new LitSceneImporter(root),
            new StartWordsImporter(),
            new TextImporter(),
        ];
        // Has to be done before the first look into the cache, so that the meanings of changed
        // files are fresh when the threads start.
        cache.Meanings.Follow(files);
        // One place for each file, by its index: threads write without a lock and the result keeps
        // the order of the files, whoever is done first.
        var results = new Imported?[files.Length];
        var work = files.Select((path, index) => (Path: path, Index: index, By: importers.First(i => i.Takes(path))))
            .ToLookup(static w => w.By.NeedsMainThread);
        // Starts before the loop below, so that both halves run side by side: the pool takes what
        // may run anywhere, and the calling thread does what must stay on it.
        var others = Task.Run(() => Parallel.ForEach(work[false], w => results[w.Index] = Import(w.Path, w.By, files.Length)));
        foreach (var w in work[true]) results[w.Index] = Import(w.Path, w.By, files.Length);
        // Waits for the pool, as results has gaps until then, and passes on what went wrong there.
        others.GetAwaiter().GetResult();
        if (importedCount > 0) cache.Tidy(results.OfType<Imported>());
        return [.. results.OfType<Imported>()];
    }

    /// <summary>
    /// The last net: Made catches what importers throw, and this what happens around them, as in
    /// making the key or in the cache. The file then counts as one without assets, so that the
    /// checks still run over the others.
    /// </summary>
    Imported? Import(string path, IImporter importer, int all) {
        try { return Made(path, importer, all); } catch (Exception e) {
            // Whatever an importer didn't think of belongs to one file, too, and the others go on.
            lock (faults) faults.Add(new(path, 1, $"nothing can be made of this file: {e.GetType().Name}: {e.Message}"));
            return new(path, "", [Stamp.Of(root, path)], [], []);
        }
    }

    Imported? Made(string path, IImporter importer, int all) {
        // What these importers make depends on the program's types too, so a new typesKey has
        // their files made again; the others don't care.
        string types = importer is TextImporter or LitSceneImporter or PartImporter or AssetsImporter or PanelImporter ? " " + typesKey : "";
        // Holds what besides the sources shapes the result. Raising an importer's Version from 1
        // to 2 changes the key, so the cache no longer finds its old results.
        string key = $"{importer.GetType().Name} {importer.Version}{types} {importer.KeyOf(path)}";
        if (cache.Find(path, key) is { } known) return known;
        var source = new Source(root, path, cacheFolder: cacheFolder, cache: cache, importer: key);
        try { importer.Import(source); }
        catch (ContentException e) { source.Faults.Add(new(e.File, e.Line, e.Text)); }
        catch (ShaderException e) { source.Faults.Add(new(e.File, e.Line, e.Text)); }
        catch (Exception e) when (e is IOException or InvalidDataException or NotSupportedException or UnauthorizedAccessException) {
            source.Faults.Add(new(path, 1, e.Message));
        }
        // A fault of its importer: the others go on.
        catch (Exception e) { source.Faults.Add(new(path, 1, $"this file can't be read: {e.Message} ({e.GetType().Name})")); }
        if (source.Notes.Count > 0) {
            lock (notes) notes.AddRange(source.Notes);
            key += " noted";                            // so it is read again, and told again, until it is mended
        }
        // Nothing is saved, so the file is tried again next time. Its references are still handed
        // on, so that their faults are told in the same run.
        if (source.Faults.Count > 0) {
            lock (faults) faults.AddRange(source.Faults);
            return new(path, "", source.Read, source.References, []);
        }
        var saved = cache.Save(source, key);
        // The number comes from the increment itself, so no two threads tell the same one. It is
        // counted against all files, so with a filled cache it may end at 3/200.
        tell($"content: {Interlocked.Increment(ref importedCount)}/{all} {path}");
        return saved;
    }

    // ---- what files say of each other ----

    void CheckReferences(List<Imported> imported) {
        // Runs after all files are imported, as a reference may point to any of them. What is
        // built in is also found by its name without the folder.
        var byPath = imported.SelectMany(static i => i.Assets).ToLookup(static a => a.Path);
        var builtIn = imported.SelectMany(static i => i.Assets).Where(static a => BundleOf(a) == "builtin").ToLookup(NameIn);
        // Nobody knows what a broken file would give.
        var broken = faults.Select(static f => f.File).ToHashSet();
        // Tells whether a missing asset may be only the result of another fault, which would then
        // be reported twice. A name without a dot can come from a broken file in "builtin/". For
        // "art/a.png#b" it is enough that "art/a.png" exists, or that a broken file in "art" could
        // make further assets.
        bool MayGive(string text) {
            if (!text.Contains('.')) return broken.Any(static b => b.StartsWith("builtin/", StringComparison.Ordinal));
            return File.Exists(Path.Combine(root, text.Split('#')[0]))
                || broken.Any(b => MakesOthers(b) && Path.GetDirectoryName(b) == Path.GetDirectoryName(text));
        }
        // Texts and scripts are taken to give nothing beyond themselves, so a broken one excuses
        // no missing neighbour.
        bool MakesOthers(string path) => importers.First(i => i.Takes(path)) is not (TextImporter or ScriptImporter);
        // Whole paths, as script references are compared with them. For the hint,
        // "game/menu/lua.lua" loses its last eight characters and becomes "game/menu.lua"; if that
        // exists, the ending was written by mistake.
        var scripts = imported.Select(static i => i.Path).Where(static p => p.EndsWith(".lua", StringComparison.Ordinal)).ToHashSet();
        // A module is named without the ending of its file, whose dot would be one more folder.
        string HintOfScript(string path) =>
            path.EndsWith("/lua.lua", StringComparison.Ordinal) && scripts.Contains(path[..^8] + ".lua")
                ? ": leave out .lua"
                : Spelling.Hint(path, scripts);
        foreach (var file in imported)
            foreach (var reference in file.References) {
                if (reference.Kind == Reference.Script) {
                    if (!scripts.Contains(reference.Text))
                        faults.Add(new(file.Path, reference.Line, $"expected a script: there is no \"{reference.Text}\"{HintOfScript(reference.Text)}"));
                    continue;
                }
                // The kind of a reference has to be the name of a class below EngineObject, or the
                // next steps have no type to compare with.
                var type = StoredType.FindClass(reference.Kind, typeof(EngineObject))!;
                // A class derived from the wanted one will do as well.
                bool Fits(ImportedAsset a) => StoredType.FindClass(a.Kind, typeof(Asset)) is { } kind && type.IsAssignableFrom(kind);
                // Three places may hold it: a path in the content, a name among what is built in
                // here, and what the engine brings itself.
                if (byPath[reference.Text].Any(Fits) || builtIn[reference.Text].Any(Fits) || Asset.BuiltIn(reference.Text, type) != null) continue;
                if (broken.Count > 0 && MayGive(reference.Text)) continue;
                faults.Add(new(file.Path, reference.Line, $"expected a {type.Name}: {WhatIsThere(reference.Text)}"));

                // Picks the most helpful reason: first an asset of another kind at that path, then
                // a shader file without its heading line, and last a similar name among assets
                // that would fit.
                string WhatIsThere(string text) {
                    if (byPath[text].FirstOrDefault() is { } other) {
                        // JSON that became a plain text asset gets the hint that its "type" is
                        // missing.
                        bool lacksType = other.Kind == nameof(TextAsset) && other.Path.EndsWith(".json", StringComparison.Ordinal);
                        return $"\"{text}\" gives {other.Kind}{(lacksType ? $", as it has no \"type\": \"{type.Name}\"" : "")}";
                    }
                    if (text.EndsWith(".glsl", StringComparison.Ordinal) && File.Exists(Path.Combine(root, text)))
                        return $"\"{text}\" has no line \"#shader Folder/Name\"";
                    var known = imported.SelectMany(static i => i.Assets).Where(Fits).Select(a => BundleOf(a) == "builtin" ? NameIn(a) : a.Path);
                    return $"there is no \"{text}\"{Spelling.Hint(text, known.Concat(Asset.NamesOf(type)))}";
                }
            }
        // Materials are checked against their shader, which is sought by path first and then among
        // what is built in.
        var materials = new MaterialCheck(shader => byPath[shader].Concat(builtIn[shader]).FirstOrDefault(static a => a.Kind == nameof(Shader)));
        foreach (var asset in imported.SelectMany(static i => i.Assets)) if (asset.Kind == nameof(Material)) faults.AddRange(materials.Faults(asset));
    }

    // Patches bring these by their names, of which players' games take only simple ones. And not every disk tells large letters from small ones.
    void CheckNames(List<Imported> imported) {
        // Assets of one bundle all yield the name of that bundle, which needs checking only once.
        var files = imported.SelectMany(NamesFrom).DistinctBy(static f => f.Name).ToList();
        foreach (var (_, inPatch, source) in files)
            if (!PatchPathRules.IsAllowed(inPatch))
                faults.Add(new(source, 1, $"no patch could bring \"{inPatch}\" to players: use only letters from A to Z, digits and # + - . @ _ in its name"));
        // Exact doubles are gone by now, so a group of two differs in letter case alone, such as
        // "Art.bundle" and "art.bundle". The first keeps its name and each further one is a fault.
        foreach (var same in files.GroupBy(static f => f.Name, StringComparer.OrdinalIgnoreCase))
            foreach (var other in same.Skip(1)) faults.Add(new(other.Source, 1, $"in small letters it has the name of {same.First().Source}"));
    }

    // What of a built game is called as its source is; the rest goes by keys.
    IEnumerable<(string Name, string InPatch, string Source)> NamesFrom(Imported file) {
        // Scripts and banks are compared by their whole path, but a patch knows them by the bare
        // file name, so only that has to follow its rules.
        if (file.Path.StartsWith(GameContent.Scripts, StringComparison.Ordinal) || file.Path.EndsWith(".bank.json", StringComparison.Ordinal))
            yield return (file.Path, Path.GetFileName(file.Path), file.Path);
        foreach (var asset in file.Assets) {
            if (asset.Path.StartsWith(game, StringComparison.Ordinal)) continue;
            bool isFilm = asset.Path.StartsWith(FilmImporter.Folder, StringComparison.Ordinal);
            // A film is a file of its own; any other asset reaches players inside its bundle, so
            // the bundle's file name counts.
            string name = isFilm ? FilmImporter.PathOf(asset) : Path.GetFileName(FileOf(BundleOf(asset)));
            yield return (name, name, file.Path);
        }
    }

    // ---- bundles: one for each scene, and one for each folder below the root ----

    static string BundleOf(ImportedAsset asset) {
        // A scene gets a bundle to itself. Otherwise the first folder decides: "ui/icons/a.png"
        // goes to "ui", and a file right below the root to "content".
        if (asset.Kind == nameof(Scene)) return asset.RequestName + ".scene";
        int slash = asset.Path.IndexOf('/');
        return slash < 0 ? "content" : asset.Path[..slash];
    }

    // What is built in is asked for without its folder.
    static string NameIn(ImportedAsset asset) =>
        BundleOf(asset) == "builtin" && asset.RequestName.StartsWith("builtin/", StringComparison.Ordinal)
            ? asset.RequestName["builtin/".Length..]
            : asset.RequestName;

    /// <summary>
    /// Compares the hash of each bundle with the one listed by the last build, and gives the number
    /// of bundles written.
    /// </summary>
    int WriteBundles(List<Imported> imported) {
        Directory.CreateDirectory(target);
        string listFile = Path.Combine(target, ListName);
        var before = File.Exists(listFile)
            ? File.ReadAllLines(listFile).Select(static l => l.Split('\t')).Where(static l => l.Length == 2).ToDictionary(static l => l[0], static l => l[1])
            : [];
        // Game content and films go into no bundle.
        var inBundles = imported.SelectMany(static i => i.Assets).Where(a =>
            !a.Path.StartsWith(game, StringComparison.Ordinal) && !a.Path.StartsWith(FilmImporter.Folder, StringComparison.Ordinal));
        var bundles = inBundles.GroupBy(BundleOf).Select(static b => (Name: b.Key, Assets: b.ToList())).ToList();
        var now = bundles.ToDictionary(static b => b.Name, static b => HashOf(b.Assets));
        int written = 0;
        // Each bundle has its own file, so the threads share only the counter.
        Parallel.ForEach(bundles, bundle => {
            string file = FileOf(bundle.Name);
            // The file must still exist, too: one deleted by hand is written again though its hash
            // is the same. A new bundle has no old hash and never matches.
            if (before.GetValueOrDefault(bundle.Name) == now[bundle.Name] && File.Exists(file)) return;
            Write(bundle.Name, bundle.Assets, file);
            Interlocked.Increment(ref written);
        });
        // Only bundles from the old list are deleted, so other files in the folder are left alone.
        foreach (string gone in before.Keys.Except(now.Keys)) File.Delete(FileOf(gone));
        // Written last: if a bundle fails before this, the old list stays, and the next build does
        // the changed ones again.
        File.WriteAllLines(listFile, now.OrderBy(static b => b.Key, StringComparer.Ordinal).Select(static b => $"{b.Key}\t{b.Value}"));
        return written;
    }

    // All beside each other, so that the program finds them at one look.
    string FileOf(string bundle) => Path.Combine(target, bundle.Replace('/', '.') + ".bundle");

    /// <summary>
    /// Covers what goes into the bundle, in its order, with each asset's own hash in place of its
    /// data, so nothing has to be loaded for it. Sixteen bytes are kept, as 32 digits.
    /// </summary>
    static string HashOf(List<ImportedAsset> assets) {
        var all = new StringBuilder("1\n");             // rises when bundles are written otherwise
        foreach (var a in assets) all.Append($"{a.Path}\t{NameIn(a)}\t{a.Kind}\t{a.Compress}\t{a.Hash}\n");
        return Convert.ToHexString(SHA256.HashData(Encoding.UTF8.GetBytes(all.ToString())), 0, 16);
    }

    static void Write(string name, List<ImportedAsset> assets, string file) {
        var writer = new BundleWriter(name);
        foreach (var a in assets) {
            // Scene is named directly, while other kinds are sought among the classes below Asset;
            // the kind has to be one of them.
            var type = a.Kind == nameof(Scene) ? typeof(Scene) : StoredType.FindClass(a.Kind, typeof(Asset))!;
            writer.Add(a.Path, NameIn(a), type, a.Data(), a.Compress);
        }
        // Saved beside the old bundle and closed before the swap, so a failed save leaves the old
        // one whole. A leftover from such a failure is overwritten.
        string made = file + ".new";
        using (var to = File.Create(made)) writer.Save(to);
        WholeFile.Replace(made, file);                  // a running program keeps the old one
    }
}
