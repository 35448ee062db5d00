using System.Diagnostics.CodeAnalysis;
using System.Text;
using Client.Content;
using Engine;
using Engine.Assets;
using Engine.Native;
using Vexmoor.Base;

namespace Client.Scripts;

/// <summary>
/// Where the text of scripts comes from: the folder "scripts" of the open bundles, and in the game the resource runtime.
/// </summary>
public static unsafe class ScriptSource {
    /// <summary>A module by its name, in native memory; the empty view when there is none.</summary>
    public static Func<string, UnmanagedDataView> LoadLuaFromFile { get; set; }

    /// <summary>The same as bytes; none when there is none.</summary>
    public static Func<string, byte[]?> LoadLuaBytesFromFile { get; set; }

    /// <summary>Any file of the content.</summary>
    public static Func<string, UnmanagedDataView> LoadDataViewFromFile { get; set; }

    /// <summary>Frees what the others gave.</summary>
    public static Action<UnmanagedDataView> ReleaseUnmanagedView { get; set; }

    static ScriptSource() => UseBundles();

    [MemberNotNull(nameof(LoadLuaFromFile), nameof(LoadLuaBytesFromFile), nameof(LoadDataViewFromFile), nameof(ReleaseUnmanagedView))]
    public static void UseBundles() {
        LoadLuaFromFile = static name => ScriptOf(Find(name)?.Bytes);
        LoadLuaBytesFromFile = static name => Find(name)?.Bytes;
        LoadDataViewFromFile = static name => ViewOf(InBundles(name)?.Bytes);
        ReleaseUnmanagedView = static view => NativeHeap.Free((void*)view.pointer);
    }

    public static void UseResourceRuntime() {
        var resources = NewResourceManager.Instance;
        LoadLuaFromFile = resources.LoadLuaFromFile;
        LoadLuaBytesFromFile = resources.LoadLuaBytesFromFile;
        LoadDataViewFromFile = resources.LoadDataViewFromFile;
        ReleaseUnmanagedView = view => resources.ReleaseUnmanagedView(ref view);
    }

    const string ProjectScripts = "content/scripts";

    /// <summary>The folder of the project that the program was built from; none where it stands by itself, as players have it.</summary>
    public static string? Project { get; } = FindProject();

    static string? FindProject() {
        string? project = AppContext.BaseDirectory;     // artifacts/bin/Program/release of it
        while (project != null && !File.Exists(Path.Combine(project, ProjectScripts, "launch.lua"))) project = Path.GetDirectoryName(project);
        return project;
    }

    /// <summary>Takes scripts as they lie on the disk now, where the program stands in its project. What isn't there comes from the bundles.</summary>
    public static void UseProject() {
        if (Project is not { } project) return;
        string FileOf(string module) => Path.Combine(project, ProjectScripts, module.Replace('.', '/') + ".lua");
        LoadLuaFromFile = name => {
            if (!File.Exists(FileOf(name))) return ScriptOf(Find(name)?.Bytes);
            byte[] text = File.ReadAllBytes(FileOf(name));
            foreach (var (line, doubt) in ScriptDoubts.In(Encoding.UTF8.GetString(text), Path.Combine(project, ProjectScripts)))
                Log.Warning($"{name}:{line}: {doubt}");
            return ScriptOf(text);
        };
        LoadLuaBytesFromFile = name => File.Exists(FileOf(name)) ? File.ReadAllBytes(FileOf(name)) : Find(name)?.Bytes;
    }

    const string Folder = "scripts/";

    static TextAsset? Find(string module) => InBundles(Folder + module.Replace('.', '/'));

    /// <summary>For a name that no module has: where makers put such a one, and which may be meant.</summary>
    internal static string PlaceOf(string module) => $"{ProjectScripts}/{module.Replace('.', '/')}.lua{HintFor(module)}";

    /// <summary>Which module may be meant by a name that none has.</summary>
    internal static string HintFor(string module) {
        var scripts = Asset.NamesOf(typeof(TextAsset)).Where(static n => n.StartsWith(Folder, StringComparison.Ordinal));
        return Spelling.Hint(module.Replace('.', '/'), scripts.Select(static n => n[Folder.Length..])).Replace('/', '.');
    }

    static TextAsset? InBundles(string name) {
        foreach (var bundle in Bundle.All) if (bundle.Load<TextAsset>(name) is { } text) return text;
        return null;
    }

    // Without any bytes an empty script would count as none.
    static UnmanagedDataView ScriptOf(byte[]? text) => ViewOf(text is { Length: 0 } ? "\n"u8.ToArray() : text);

    static UnmanagedDataView ViewOf(byte[]? text) {
        if (text is not { Length: > 0 }) return UnmanagedDataView.NullValue;
        void* copy = NativeHeap.Allocate(text.Length, clear: false);
        text.CopyTo(new Span<byte>(copy, text.Length));
        return new((nint)copy, text.Length);
    }
}
