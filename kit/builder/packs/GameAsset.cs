using System.Globalization;
using Client.Content;
using Engine;
using Engine.Assets;
using Engine.Graphics;
using Engine.Inputs;
using Engine.Motion;
using Engine.Scenes;
using Engine.Sounds;
using Engine.UI;
using Engine.Videos;
using Vexmoor;
using ZkAsset;

namespace Builder;

/// <summary>
/// How the game asks for an asset, and in which file it lies. The name of a source file says it all:
/// "lamp.object.json" is asked for as "lamp.prefab"; "lamp@korean.png" stands for "lamp.png" in that language, "@hd",
/// "@ld" and "@pc_hd" for other qualities; a folder "@120-lighthouse" holds what belongs to a package of its own.
/// </summary>
sealed record GameAsset {
    /// <summary>The package of what belongs to no other. Not 0: that is what no language goes by, too, and a language goes before a quality.</summary>
    public const ushort Base = 1;

    const ushort FirstOwnPackage = 14;

    static readonly string[] dataFiles = [".zksf", ".vsf", ".vgdf", ".vtmpf", ".vskf", ".vacf", ".vtlf"];

    GameAsset(ImportedAsset source) => Source = source;

    public ImportedAsset Source { get; private init; }

    /// <summary>How others refer to it in there. A variant of a whole bundle stands in for what it is a variant of.</summary>
    public string Path { get; private init; } = "";

    /// <summary>What the game asks for; empty for a part of another asset.</summary>
    public string Name { get; private init; } = "";
    public LoadType Type { get; private init; }
    public ushort Package { get; private init; }
    public string PackageKey { get; private init; } = "";

    /// <summary>For a language, a quality or a world.</summary>
    public bool IsVariant { get; private init; }

    /// <summary>The file that holds it: a bundle, or the source file as it is.</summary>
    public string File { get; init; } = "";
    public bool IsBundle { get; private init; }

    /// <summary>The bundle by its plain name, whatever the package.</summary>
    public string Bundle { get; private init; } = "";

    /// <summary>It lies there only for its neighbours.</summary>
    public bool IsCopy { get; private init; }

    /// <summary>Its file is not put into a pack.</summary>
    public bool IsLoose { get; private init; }

    /// <summary>Files of one folder are packed together.</summary>
    public string Pack { get; private init; } = "";

    /// <summary>Throws for a name that can't be understood. A sprite lies in the bundle of its texture.</summary>
    public static GameAsset Of(ImportedAsset asset, string root, string? textureBundle) {
        string[] folders = asset.Path.Split('/')[..^1];
        string main = asset.Path.Split('#')[0], file = Lower(main[(main.LastIndexOf('/') + 1)..]);
        int dot = file.IndexOf('.', 1), mark = file.IndexOf('@', 1);
        if (dot < 0) dot = file.Length;
        string stem = file[..dot], variant = "";
        if (mark > 0 && mark < dot) (stem, variant) = (file[..mark], file[(mark + 1)..dot]);

        var (package, packageKey) = variant.Length > 0 ? VariantOf(variant, asset.Path) : PackageOf(folders, asset.Path);
        string? bundleFolder = folders.LastOrDefault(static f => f.EndsWith("_bundle", StringComparison.Ordinal));
        var (ending, type) = KindOf(asset, file[dot..]);
        bool isBundle = asset.Kind != nameof(TextAsset) || bundleFolder != null, isPart = asset.Path.Contains('#');
        string name = stem + ending;
        string bundle = bundleFolder ?? textureBundle ?? type switch {
            LoadType.SdfFontAsset => "tqfonts",
            _ => asset.Kind is nameof(Shader) or nameof(ComputeProgram) or nameof(ShaderVariants) ? "tqshaders" : name.Replace('.', '_')
        };
        bool isAlwaysOpen = bundle is "tqfonts" or "tqshaders";
        // The name of a file tells its variant only for languages and qualities of bundles. And what is open since the start can't be opened
        // in another variant.
        string own = packageKey.Length > 0 && (!isBundle || isAlwaysOpen || RuntimeUtils.GetVariantNameById(package) == null) ? "@" + packageKey : "";
        return new(asset) {
            Path = variant.Length == 0 || own.Length > 0 ? asset.Path : asset.Path.Remove(main.Length - file.Length + mark, dot - mark),
            Name = isPart ? "" : name, Type = type, Package = package, PackageKey = packageKey, IsVariant = variant.Length > 0,
            Bundle = bundle, File = (isBundle ? bundle : name) + own, IsBundle = isBundle,
            IsLoose = isBundle && (bundleFolder != null || isAlwaysOpen) || asset.Kind == nameof(Scene) || type == LoadType.MMapFile,
            Pack = asset.Path.StartsWith(root, StringComparison.Ordinal) && asset.Path.IndexOf('/', root.Length) is > 0 and int end
                ? asset.Path[root.Length..end]
                : "common"
        };
    }

    // As keys of names have it: only A to Z. Data files are asked for in small letters throughout.
    static string Lower(string name) =>
        dataFiles.Contains(System.IO.Path.GetExtension(name).ToLowerInvariant()) ? name.ToLowerInvariant()
            : string.Concat(name.Select(static c => char.IsAsciiLetterUpper(c) ? (char)(c | 0x20) : c));

    /// <summary>The same asset, as a part of a variant of its bundle.</summary>
    public GameAsset In(GameAsset variant) => this with { Package = variant.Package, PackageKey = variant.PackageKey, IsVariant = true };

    /// <summary>The same asset once more, for those that refer to it in another's bundle.</summary>
    public GameAsset Beside(GameAsset other) => other with { Source = Source, Path = Path, Name = "", IsCopy = true };

    static (string Ending, LoadType Type) KindOf(ImportedAsset asset, string ending) => asset.Kind switch {
        nameof(ObjectTemplate) => (".prefab", LoadType.SceneNode),
        nameof(Scene) => (".engine", LoadType.Engine),
        nameof(Material) => (".mat", LoadType.Material),
        nameof(Mesh) => (".mesh", LoadType.Mesh),
        nameof(Texture2D) => (ending, LoadType.Texture),
        nameof(MotionClip) => (".anim", LoadType.Anim),
        nameof(MotionController) => (".controller", LoadType.Controller),
        nameof(Timeline) => (".playable", LoadType.Playable),
        nameof(SoundClip) => (ending == ".sound.json" ? ".wav" : ending, LoadType.Audio),
        nameof(VideoClip) => (ending == ".film.json" ? ".avi" : ending, LoadType.Video),
        nameof(InputActions) => (".inputactions", LoadType.Asset),
        nameof(Sprite) => (".sprite", LoadType.Sprite),
        nameof(SpriteAtlas) => (".spriteatlasv2", LoadType.SpriteAtlas),
        nameof(Font) or "FontFile" or "GlyphSheet" => (".asset", LoadType.SdfFontAsset),
        nameof(Shader) or nameof(ComputeProgram) => (".shader", LoadType.Asset),
        nameof(TextAsset) => (ending, ending switch {
            ".txt" or ".json" or ".csv" or ".md" => LoadType.Txt,
            ".lua" => LoadType.Lua,
            ".pb" => LoadType.PB,
            _ => dataFiles.Contains(ending) ? LoadType.MMapFile : LoadType.Bytes
        }),
        _ => (".asset", LoadType.Asset)
    };

    static (ushort, string) VariantOf(string variant, string path) {
        for (ushort id = 2; id < FirstOwnPackage; id++) if (RuntimeUtils.GetVariantNameById(id) == variant) return (id, variant);
        if (variant is ['m', .. var digits]
            && ushort.TryParse(digits, NumberStyles.None, CultureInfo.InvariantCulture, out ushort multiverse) && multiverse >= 100)
            return (multiverse, variant);
        throw new ContentException(path, 1,
            $"\"@{variant}\" is neither a language nor a quality: known are {string.Join(", ", AppConst.SupportLanguage)}, hd, ld, pc_hd and m101");
    }

    static (ushort, string) PackageOf(string[] folders, string path) {
        if (Array.Find(folders, static f => f.StartsWith('@')) is not { } folder) return (Base, "");
        string[] parts = folder[1..].Split('-', 2);
        if (parts.Length == 2 && ushort.TryParse(parts[0], NumberStyles.None, CultureInfo.InvariantCulture, out ushort id) && id >= FirstOwnPackage)
            return (id, parts[1].ToLowerInvariant());
        throw new ContentException(path, 1, $"\"{folder}\" must be a package: \"@\", a number from {FirstOwnPackage} on, \"-\" and a name");
    }
}
