using System.Diagnostics.CodeAnalysis;
using Client.Content;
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
        LoadLuaFromFile = static name => ViewOf(Find(name)?.Bytes);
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

    /// <summary>Takes scripts as they lie on the disk now, where the program stands in the project that it was built from. What isn't there comes from the bundles.</summary>
    public static void UseProject() {
        const string scripts = "content/scripts";
        string? project = AppContext.BaseDirectory;     // artifacts/bin/Program/release of it
        while (project != null && !File.Exists(Path.Combine(project, scripts, "launch.lua"))) project = Path.GetDirectoryName(project);
        if (project == null) return;
        string FileOf(string module) => Path.Combine(project, scripts, module.Replace('.', '/') + ".lua");
        LoadLuaFromFile = name => File.Exists(FileOf(name)) ? ViewOf(File.ReadAllBytes(FileOf(name))) : ViewOf(Find(name)?.Bytes);
        LoadLuaBytesFromFile = name => File.Exists(FileOf(name)) ? File.ReadAllBytes(FileOf(name)) : Find(name)?.Bytes;
    }

    static TextAsset? Find(string module) => InBundles($"scripts/{module.Replace('.', '/')}");

    static TextAsset? InBundles(string name) {
        foreach (var bundle in Bundle.All) if (bundle.Load<TextAsset>(name) is { } text) return text;
        return null;
    }

    static UnmanagedDataView ViewOf(byte[]? text) {
        if (text is not { Length: > 0 }) return UnmanagedDataView.NullValue;
        void* copy = NativeHeap.Allocate(text.Length, clear: false);
        text.CopyTo(new Span<byte>(copy, text.Length));
        return new((nint)copy, text.Length);
    }
}
