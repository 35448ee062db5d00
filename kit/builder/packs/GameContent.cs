using Engine;
using Engine.Graphics;

namespace Builder;

/// <summary>What belongs to the game, and in which bundle each asset lies: all below a folder, and what that refers to elsewhere.</summary>
sealed class GameContent {
    public const string Scripts = "scripts/";

    /// <summary>The bundle that the launcher takes its own assets from.</summary>
    public const string StartBundle = "startup_bundle";

    readonly List<Imported> imported;
    readonly string root;

    public GameContent(List<Imported> imported, string root) {
        this.imported = [.. imported, .. imported.Where(static i => i.Path == StartWordsImporter.Table).Select(i => InStartBundle(i, root))];
        this.root = root;
        Gather();
        CheckNames();
        BringTexts();
        JoinCircles();
        CompleteVariants();
    }

    public List<GameAsset> Assets { get; private set; } = [];

    /// <summary>What keeps them from being stored.</summary>
    public List<Fault> Faults { get; } = [];

    // They are built in, for screens that must do without the game, and here they can be patched.
    static Imported InStartBundle(Imported words, string root) {
        string folder = $"{root}{StartBundle}/";
        return words with {
            Path = folder + Path.GetFileName(words.Path), Assets = words.Assets.ConvertAll(a => a with { Path = folder + Path.GetFileName(a.Path) })
        };
    }

    void Gather() {
        var byPath = new Dictionary<string, Imported>();
        foreach (var file in imported) foreach (var asset in file.Assets) byPath.TryAdd(asset.Path, file);
        var wanted = new Queue<Imported>(imported.Where(i => i.Assets.Exists(a =>
            a.Path.StartsWith(root, StringComparison.Ordinal) && !a.Path.StartsWith(Scripts, StringComparison.Ordinal))));
        var taken = new HashSet<Imported>(wanted, ReferenceEqualityComparer.Instance);
        var variants = new Dictionary<string, string>();
        while (wanted.TryDequeue(out var file)) {
            string? textureBundle = null;
            foreach (var asset in file.Assets)
                try {
                    var known = GameAsset.Of(asset, root, asset.Kind is nameof(Sprite) or nameof(SpriteAtlas) ? textureBundle : null);
                    if (asset.Kind == nameof(Texture2D)) textureBundle = known.Bundle;
                    Assets.Add(known);
                    if (known.Path != asset.Path) variants[asset.Path] = known.Path;
                } catch (ContentException e) { Faults.Add(new(e.File, e.Line, e.Text)); }
            foreach (var reference in file.References) if (byPath.TryGetValue(reference.Text, out var other) && taken.Add(other)) wanted.Enqueue(other);
        }
        foreach (var file in taken)
            foreach (var reference in file.References)
                if (variants.TryGetValue(reference.Text, out string? plain))
                    Faults.Add(new(file.Path, reference.Line,
                        $"\"{reference.Text}\" is a variant: refer to \"{plain}\", and the game takes the one that fits"));
    }

    // The game asks for bare names, so there may be only one of each.
    void CheckNames() {
        foreach (var same in Assets.Where(static a => a.Name.Length > 0).GroupBy(static a => (a.Name, a.Package)))
            foreach (var other in same.Skip(1))
                Faults.Add(new(other.Source.Path, 1, $"the game would ask for \"{other.Name}\", as for {same.First().Source.Path}"));
        foreach (var asset in Assets.Where(static a => a.Source.Length == 0))
            Faults.Add(new(asset.Source.Path, 1, "an empty file can't be told from a missing one"));
    }

    // Texts lie in files of their own, where no reference reaches. Whoever refers to one has it in the own bundle, too.
    void BringTexts() {
        var texts = Assets.Where(static a => !a.IsBundle).ToLookup(static a => a.Path);
        var bundles = Assets.Where(static a => a.IsBundle).ToLookup(static a => a.Source.Path);
        foreach (var file in imported)
            if (file.Assets.Select(a => bundles[a.Path].FirstOrDefault()).FirstOrDefault(static a => a != null) is { } owner)
                Assets.AddRange(file.References.SelectMany(r => texts[r.Text]).Distinct().Select(t => t.Beside(owner)));
    }

    // Bundles that need each other can't be opened one after the other, so they become one.
    void JoinCircles() {
        var needs = Needs();
        var path = new List<string>();
        var places = new Dictionary<string, int>();     // in the order they were come to, as long as they are on the path
        var joined = new Dictionary<string, string>();
        foreach (string bundle in needs.Keys) Visit(bundle);
        Assets = Assets.ConvertAll(a => a.IsBundle && joined.GetValueOrDefault(a.File) is { } one && one != a.File ? a with { File = one } : a);

        // Gives the first place on the path that can be come back to from here.
        int Visit(string bundle) {
            if (places.TryGetValue(bundle, out int known)) return known;
            int own = places[bundle] = places.Count, least = own, at = path.Count;
            path.Add(bundle);
            foreach (string need in needs.GetValueOrDefault(bundle) ?? []) least = Math.Min(least, Visit(need));
            if (least < own) return least;
            foreach (string one in path[at..]) (joined[one], places[one]) = (bundle, int.MaxValue);
            path.RemoveRange(at, path.Count - at);
            return int.MaxValue;
        }
    }

    // A bundle is opened in one variant, and all that it holds is taken out of that.
    void CompleteVariants() {
        var bundles = Assets.Where(static a => a.IsBundle).ToLookup(static a => a.File);
        foreach (var bundle in bundles)
            foreach (var variant in bundle.Where(static a => a.Package != GameAsset.Base).GroupBy(static a => a.Package).ToList()) {
                var own = variant.Select(static a => (a.Path, a.Source.Kind)).ToHashSet();
                Assets.AddRange(bundle.Where(a => a.Package == GameAsset.Base && !own.Contains((a.Path, a.Source.Kind))).Select(a => a.In(variant.First())));
            }
    }

    /// <summary>The launcher's own bundle, and all that it needs.</summary>
    public HashSet<string> LauncherBundles(Dictionary<string, List<string>> needs) {
        var found = new HashSet<string>();
        var next = new Stack<string>([Assets.Find(static a => a.Bundle == StartBundle)?.File ?? StartBundle]);
        while (next.TryPop(out string? bundle)) if (found.Add(bundle)) foreach (string need in needs.GetValueOrDefault(bundle) ?? []) next.Push(need);
        return found;
    }

    /// <summary>Which bundles each bundle needs, as its files refer to something in there.</summary>
    public Dictionary<string, List<string>> Needs() {
        var bundleOf = Assets.Where(static a => a is { IsBundle: true, IsCopy: false })
            .GroupBy(static a => a.Source.Path).ToDictionary(static g => g.Key, static g => g.First().File);
        var needs = new Dictionary<string, List<string>>();
        foreach (var file in imported)
            foreach (var asset in file.Assets) {
                if (!bundleOf.TryGetValue(asset.Path, out string? from)) continue;
                foreach (var reference in file.References) {
                    if (reference.By.Length > 0 && reference.By != asset.Path) continue;
                    if (!needs.TryGetValue(from, out var list)) needs.Add(from, list = []);
                    if (bundleOf.TryGetValue(reference.Text, out string? to) && to != from && !list.Contains(to)) list.Add(to);
                }
            }
        return needs;
    }
}
