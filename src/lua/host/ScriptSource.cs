using Engine.Assets;
using Engine.Native;
using Vexmoor.Base;

namespace Client.Scripts;

/// <summary>
/// Where the text of scripts comes from. The resource runtime takes these over when it starts; until then the
/// folder "scripts" of the open bundles serves.
/// </summary>
public static unsafe class ScriptSource {
    /// <summary>A module by its name, in native memory; the empty view when there is none.</summary>
    public static Func<string, UnmanagedDataView> LoadLuaFromFile { get; set; } = static name => ViewOf(Find(name));

    /// <summary>The same as bytes; none when there is none.</summary>
    public static Func<string, byte[]?> LoadLuaBytesFromFile { get; set; } = static name => Find(name)?.Bytes;

    /// <summary>Any file of the content.</summary>
    public static Func<string, UnmanagedDataView> LoadDataViewFromFile { get; set; } = static name => ViewOf(InBundles(name));

    /// <summary>Frees what the others gave.</summary>
    public static Action<UnmanagedDataView> ReleaseUnmanagedView { get; set; } = static view => NativeHeap.Free((void*)view.pointer);

    static TextAsset? Find(string module) => InBundles($"scripts/{module.Replace('.', '/')}");

    static TextAsset? InBundles(string name) {
        foreach (var bundle in Bundle.All) if (bundle.Load<TextAsset>(name) is { } text) return text;
        return null;
    }

    static UnmanagedDataView ViewOf(TextAsset? text) {
        if (text == null || text.Bytes.Length == 0) return UnmanagedDataView.NullValue;
        void* copy = NativeHeap.Allocate(text.Bytes.Length, clear: false);
        text.Bytes.CopyTo(new Span<byte>(copy, text.Bytes.Length));
        return new((nint)copy, text.Bytes.Length);
    }
}
