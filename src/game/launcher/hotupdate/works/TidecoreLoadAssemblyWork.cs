using System.Collections;
using System.Security.Cryptography;
using Engine;

namespace Vexmoor.Tidecore;

/// <summary>
/// Hands the assemblies to the runtime: those that the update replaces when all of these are here, and the others as they came with the program.
/// </summary>
public sealed class TidecoreLoadAssemblyWork() : BaseTidecoreWork("LoadAssembly") {
    const string Snapshot = "TidecoreSnapshot";

    readonly Dictionary<string, byte[]> _originalDheMetaVersionData = [];

    /// <summary>Loads them.</summary>
    public static IHotUpdateRuntime Runtime { get; set; } = new HotUpdateRuntime();

    public override IEnumerator Execute(TidecoreContext context) {
        LogInfo("Loading assemblies...");
        LogInfo("[LoadAssembly] PersistentDataPath: " + TidecoreContext.LocalDir);
        LogInfo("[LoadAssembly] StreamingAssetsPath: " + Folders.Shipped);
        LogInfo("[LoadAssembly] AOT Snapshot Dir: " + Path.Combine(Folders.Shipped, Snapshot));
        bool isReplaced = context is { FirstAot: false, UseHotUpdate: true };
        if (isReplaced) LogInfo("[LoadAssembly] UseHotUpdate=true, using hot update path");
        else LogWarning("[LoadAssembly] UseHotUpdate=false, loading original AOT");

        _originalDheMetaVersionData.Clear();
        string[] names = context.Config!.dheAssemblyNames;
        foreach (string name in names) {
            if (!isReplaced || FindRecord(context, name + ".dll.bytes") == null) continue;
            if (_readFileBytes(Path.Combine(Folders.Shipped, Snapshot), name + ".mv.bytes") is not { } shipped) {
                LogError($"[LoadAssembly] Read StreamingAssets failed: {Snapshot}/{name}.mv.bytes");
                Fail("Original MV not found in streamingAssets: " + name);
                yield break;
            }
            _originalDheMetaVersionData.TryAdd(name, shipped);
        }
        foreach (string name in names) {
            HotUpdateCode code;
            try {
                code = _originalDheMetaVersionData.TryGetValue(name, out byte[]? shipped)
                    ? Runtime.LoadWithMetaVersion(ReadProven(context, name + ".dll.bytes"), null, shipped, ReadProven(context, name + ".mv.bytes"))
                    : Runtime.LoadShipped(name);
            } catch (Exception e) {
                LogError($"Exception loading DHE: {name}, {e.Message}, {e.StackTrace}");
                Fail($"Load DHE failed: {name}, {e.GetType().Name}");
                yield break;
            }
            if (code == HotUpdateCode.OtherProgram) {       // a newer game has its own
                LogWarning($"{name} was made for another build of the program, which goes on with the shipped one");
                code = Runtime.LoadShipped(name);
            }
            if (code != HotUpdateCode.Ok) {
                Fail($"Load DHE failed: {name}, {code}");
                yield break;
            }
            LogInfo("[LoadAssembly] ✓ DHE Loaded: " + name);
        }
    }

    void Fail(string message) => SetFailed(TidecoreErrorCode.LoadAssemblyFailed, TidecoreErrorHandler.ExitApp, message);

    // The very bytes that are compared are the ones that run: the file may have changed since it was checked.
    static byte[]? ReadProven(TidecoreContext context, string fileName) =>
        _readFileBytes(TidecoreContext.LocalDir, fileName) is { } bytes
            && Convert.ToHexStringLower(MD5.HashData(bytes)) == FindRecord(context, fileName)?.GetMD5()
            ? bytes : null;

    static HotfixUpdateMeta? FindRecord(TidecoreContext context, string fileName) {
        context.Manifest!.ExtractVersionInfo(out _, out uint version);
        return context.Manifest.TryGet(fileName, context.MainVersion, version, out var meta) ? meta : null;
    }

    public static byte[]? _readFileBytes(string dir, string fileName) =>
        Path.Combine(dir, fileName) is var path && File.Exists(path) ? File.ReadAllBytes(path) : null;
}
