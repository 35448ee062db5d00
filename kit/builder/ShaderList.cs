/*
 * Collects pairs of shader and keywords in one set and writes them as two ShaderVariants files, a
 * short one for the start and one with everything. AddTo is the way in: it compares a key of the
 * content with the one in the cache folder, then reads the lists back or calls Make. Make adds a
 * few fixed shaders, walks packages, scenes and templates, and ends with the materials and shaders
 * themselves. Look and AddScenery choose the forms for what they find there.
 */
using System.Security.Cryptography;
using System.Text;
using System.Text.Json;
using Engine;
using Engine.Assets;
using Engine.Graphics;
using Engine.Motion;
using Engine.Scenes;
using Engine.UI;
using Vexmoor;

namespace Builder;

/// <summary>Notes with which shaders, and in which of their forms, the content is drawn, so that the game can make them before anybody looks.</summary>
sealed class ShaderList(List<Imported> imported, string cacheFolder) {
    const string KeyFile = "shaders.key";

    const string All = "builtin/Shader/WarmUp.json", Start = "builtin/Shader/Start.json";

    /// <summary>
    /// Forms are keywords that Add puts after a material's own; plain adds none.
    /// </summary>
    static readonly string[] plain = [], clipped = ["engine_CLIPPED"], placed = ["engine_VALUES"], joined = ["engine_LISTED"];
    static readonly string[] lightmapped = ["LIGHTMAP_ON", "LIGHTMAP"];

    readonly Dictionary<string, ImportedAsset> assets =
        imported.SelectMany(static i => i.Assets).GroupBy(static a => a.Path).ToDictionary(static g => g.Key, static g => g.First());
    /// <summary>
    /// Filled by AddMaterial and read by Make, to find the materials that no component named.
    /// </summary>
    readonly HashSet<string> shown = [];
    /// <summary>
    /// Never cleared, so the list of everything contains that of the start. Repeats fall away, but
    /// the same keywords in another order are another entry.
    /// </summary>
    readonly SortedSet<(string Shader, string Keywords)> found = [];

    /// <summary>All files, and among them the list of all shaders and that of the launcher's, unless the content has its own.</summary>
    public static List<Imported> AddTo(List<Imported> imported, string cacheFolder, string typesKey) {
        var maker = new ShaderList(imported, cacheFolder);
        string key = maker.KeyOf(typesKey), keyFile = System.IO.Path.Combine(cacheFolder, KeyFile);
        bool isKnown = File.Exists(keyFile) && File.ReadAllText(keyFile) == key && File.Exists(maker.FileOf(Start)) && File.Exists(maker.FileOf(All));
        var lists = isKnown ? [maker.Written(Start), maker.Written(All)] : maker.Make();
        // Comes after Make: if that throws, the new key isn't noted and the next build tries
        // again. Write has created the folder by then.
        if (!isKnown) File.WriteAllText(keyFile, key);
        return [.. imported, .. lists.Where(list => !imported.Exists(i => i.Path == list.Path))];
    }

    // What can be drawn, and the classes that say how; texts and sounds change nothing.
    string KeyOf(string typesKey) {
        var all = new StringBuilder($"2\n{typesKey}\n");       // rises when the lists are made otherwise
        // Make reads assets of these kinds. One that it begins to read must be added here, or a
        // change in it would leave the old lists in use.
        foreach (var asset in assets.Values)
            if (asset.Kind is nameof(CustomAssets) or nameof(ObjectTemplate) or nameof(Scene) or nameof(Material) or nameof(Shader) or nameof(ComputeProgram))
                all.Append($"{asset.Path}\t{asset.Hash}\n");
        return Convert.ToHexString(SHA256.HashData(Encoding.UTF8.GetBytes(all.ToString())));
    }

    string FileOf(string path) => System.IO.Path.Combine(cacheFolder, path == Start ? "start.list" : "shaders.list");

    List<Imported> Make() {
        // The engine itself draws with these, and the launcher with nothing else.
        foreach (string shader in new[] { "Copy", "UI/Default", "UI/Text" }) Add(shader, [], plain);
        // Must come before the further Adds, as Write takes all that is in the set by then.
        var start = Write(Start, []);
        foreach (string shader in new[] { "UI/Default", "UI/Text" }) { Add(shader, [], clipped); Add(shader, ["MASK_SHAPE"], plain); }
        foreach (string shader in new[] { "Cover", "Smooth" }) Add(shader, [], plain);
        Add("Shadow", [], placed);
        foreach (var asset in assets.Values) {
            if (asset.Kind == nameof(CustomAssets)) AddScenery(ContentNode.Read(asset.Path, asset.Data()));
            if (asset.Kind is not (nameof(ObjectTemplate) or nameof(Scene))) continue;
            var node = ContentNode.Read(asset.Path, asset.Data());
            var plan = asset.Kind == nameof(Scene) ? ObjectPlan.OfScene(node, new Silent()) : ObjectPlan.OfTemplate(node, "", new Silent());
            foreach (var item in plan.Items) foreach (var component in item.Components) Look(component.Type, component.Node);
        }
        // What no file shows, code will: on a thing, or over the whole picture.
        foreach (var asset in assets.Values)
            if (asset.Kind == nameof(Material) && !shown.Contains(asset.Path)) { AddMaterial(asset.Path, placed); AddMaterial(asset.Path, plain); }
        // Figures are dressed by code, too: what reads the weights of bones is for them. Ground and grass get their stored light from it.
        foreach (var asset in assets.Values)
            if (asset.Kind == nameof(Shader) && Names(asset.Path, "vertexWeights"u8))
                Add(asset.Path, [], [.. placed, "SKINNED"]);
        // Has to follow the loop over materials not yet shown: AddMaterial marks each one as
        // shown, so that loop would find none left.
        foreach (var asset in assets.Values) if (asset.Kind == nameof(Material)) AddMaterial(asset.Path, lightmapped, "LIGHTMAP_ON"u8);
        return [start, Write(All, assets.Values.Where(static a => a.Kind == nameof(ComputeProgram)).Select(static a => a.Path).Append("Shader/UploadBuffer"))];
    }

    /// <summary>
    /// Searches the raw bytes, so the word also counts in a comment or within a longer name. A
    /// shader that isn't among the assets gives false.
    /// </summary>
    bool Names(string shader, ReadOnlySpan<byte> word) => assets.TryGetValue(shader, out var asset) && asset.Data().AsSpan().IndexOf(word) >= 0;

    Imported Write(string path, IEnumerable<string> programs) {
        byte[] data = JsonSerializer.SerializeToUtf8Bytes(new {
            type = nameof(ShaderVariants),
            variants = found.Select(static f => new { shader = f.Shader, keywords = f.Keywords.Split(' ', StringSplitOptions.RemoveEmptyEntries) }),
            programs
        });
        Directory.CreateDirectory(cacheFolder);
        File.WriteAllBytes(FileOf(path), data);
        return Written(path);
    }

    Imported Written(string path) {
        string file = FileOf(path);
        byte[] data = File.ReadAllBytes(file);
        string hash = Convert.ToHexString(SHA256.HashData(data), 0, 16);
        return new(path, file, [], [], [new(file, 0, data.Length, path, AssetData.RequestNameOf(path), nameof(ShaderVariants), true, hash)]);
    }

    /// <summary>
    /// Classes derived from Graphic count as Graphic, but the two renderers must match exactly; any
    /// other component gets the plain form. A SkinnedRenderer with bonesPerVertex 1 gives
    /// engine_VALUES, SKINNED and engine_ONEBONE.
    /// </summary>
    void Look(Type component, ContentNode node) {
        foreach (var material in Materials(node)) {
            if (typeof(Graphic).IsAssignableFrom(component)) { AddMaterial(material, plain); AddMaterial(material, clipped); }
            else if (component == typeof(SkinnedRenderer))
                AddMaterial(material, [.. placed, "SKINNED", .. node.Get("bonesPerVertex")?.Int == 1 ? ["engine_ONEBONE"] : plain]);
            else AddMaterial(material, component == typeof(MeshRenderer) ? placed : plain);
        }
    }

    // The meshes that a level streams are drawn in batches.
    void AddScenery(ContentNode package) {
        var names = package.Get("assets")?.List.Select(static entry => entry.Get("asset"))
            .Where(static asset => asset is { IsText: true }).Select(static asset => asset!.Text)
            .ToList() ?? [];
        // One mesh in the package is enough for all its shaders to get the joined form.
        if (!names.Exists(name => IsA<Mesh>(name))) return;
        foreach (string name in names) if (IsA<Shader>(name)) Add(name, [], joined);
    }

    /// <summary>
    /// An asset of the content hides a built-in one of the same name, even when its kind is
    /// another: the answer is then false.
    /// </summary>
    bool IsA<T>(string name) where T : Asset => assets.TryGetValue(name, out var asset) ? asset.Kind == typeof(T).Name : Asset.BuiltIn<T>(name) != null;

    static IEnumerable<string> Materials(ContentNode node) {
        foreach (string name in new[] { "material", "sky" }) if (node.Get(name) is { IsText: true } one) yield return one.Text;
        if (node.Get("materials") is { IsList: true } many) foreach (var m in many.List) if (m.IsText) yield return m.Text;
    }

    void AddMaterial(string path, string[] form, ReadOnlySpan<byte> onlyWith = default) {
        // Marked before anything is looked up, so a path counts as shown even if it adds nothing,
        // as when it is unknown or its shader lacks the word in onlyWith.
        shown.Add(path);
        if (!assets.TryGetValue(path, out var asset)) {
            if (Asset.BuiltIn<Material>(path) is { } builtIn) Add(builtIn.Shader.Name, builtIn.Keywords, form);
        } else if (asset.Kind == nameof(Material)
            && ContentNode.Read(path, asset.Data()) is var material && material.Get("shader") is { IsText: true } shader
            && (onlyWith.IsEmpty || Names(shader.Text, onlyWith)))
            Add(shader.Text, [.. material.Get("keywords")?.List.Select(static k => k.Text) ?? []], form);
    }

    /// <summary>
    /// Keywords ["MASK_SHAPE"] with clipped would give "MASK_SHAPE engine_CLIPPED", which Write
    /// splits again at the spaces; none at all give an empty text and there an empty array.
    /// </summary>
    void Add(string shader, string[] keywords, string[] form) => found.Add((shader, string.Join(' ', keywords.Concat(form))));

    sealed class Silent : ContentVisitor {
        public override void Fault(ContentException fault) { }                  // each file was checked before
        public override void Reference(ContentNode node, Type type) { }
    }
}
