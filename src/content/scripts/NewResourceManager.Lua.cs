/*
 * Finds the script module for a name and gives it as native memory (LoadLuaFromFile) or as a byte
 * array (LoadLuaBytesFromFile). Both ask QaLuaOverride, MultiverseCopy and TryResolve in turn, and
 * the first that has the module decides: if its data then fails to load or is refused, the later
 * sources aren't tried. The two methods have to keep the same order, or a module would differ by
 * the way it is loaded. ValidateRecoveryLuaPayload stands apart from this path and judges data
 * that was already loaded.
 */
using System.Diagnostics.CodeAnalysis;
using System.Text;
using Engine;
using Vexmoor;
using Vexmoor.Base;
using Vexmoor.Runtime.NewRuntimeSystem;

namespace Client.Content;

// Script modules: an override, the copy of the chosen multiverse, then the content's own.
public partial class NewResourceManager {
    /// <summary>
    /// Compared with the chosen multiverse and also with the DynamicResId of a file.
    /// </summary>
    const ushort FirstMultiverse = 101;

    /// <summary>A module in native memory that the caller gives back; the null view when there is none.</summary>
    public UnmanagedDataView LoadLuaFromFile(string fileName) {
        if (QaLuaOverride(fileName, out string? patchMember) is { } path) {
            var view = LoadBytesUtils.LoadDataFromFilePath(path, false);
            // The check is made on the memory that was loaded, not on the file, which could change
            // in between. Without a patchMember there is no manifest entry to compare with.
            if (patchMember == null || view.IsNull() || PatchManifestRuntime.CheckLoadedMemory(patchMember, view.pointer, view.length)) return view;
            // The caller gets the null view and can't release this memory, so it is given back
            // here.
            LoadBytesUtils.ReleaseUnmanagedView(ref view);
            return UnmanagedDataView.NullValue;
        }
        if (MultiverseCopy(fileName) is { } meta) return LoadBytesUtils.LoadDataFromByHash(meta.AssetHash);
        if (!TryResolve(fileName, out var resolution)) return UnmanagedDataView.NullValue;
        var data = InNativeMemory(resolution.ReadPayloadBytes());
        AssetLogger.ReleaseLog("[LuaRecovery] " + resolution.CreateDiagnosticMessage(data.length));
        return data;
    }

    /// <summary>
    /// Copies the bytes into a block that the caller then owns. If the allocation fails, the result
    /// is the null view, the same as for a missing module.
    /// </summary>
    static unsafe UnmanagedDataView InNativeMemory(byte[] bytes) {
        nint block = FileStreamNI.Alloc(bytes.Length);
        if (block == 0) return UnmanagedDataView.NullValue;
        bytes.CopyTo(new Span<byte>((void*)block, bytes.Length));
        return new(block, bytes.Length);
    }

    /// <summary>The same as bytes; none when there is no such module.</summary>
    public byte[]? LoadLuaBytesFromFile(string fileName) {
        if (QaLuaOverride(fileName, out string? patchMember) is { } path) {
            byte[]? own = LoadBytesUtils.LoadByteFromFilePath(path);
            return patchMember == null || PatchManifestRuntime.CheckLoadedBytes(patchMember, own) ? own : null;
        }
        if (MultiverseCopy(fileName) is { } meta) return LoadBytesUtils.LoadByteFromByHash(meta.AssetHash);
        if (!TryResolve(fileName, out var resolution)) return null;
        // This is the array that the resolution holds, not a copy.
        byte[] bytes = resolution.ReadPayloadBytes();
        AssetLogger.ReleaseLog("[LuaRecovery] " + resolution.CreateDiagnosticMessage(bytes.Length));
        return bytes;
    }

    /// <summary>
    /// The mapper may answer with a file that belongs to no multiverse or another one. Its
    /// DynamicResId then isn't 101, the result is null, and the callers go on to the content's own
    /// module.
    /// </summary>
    static AssetMeta? MultiverseCopy(string fileName) {
        if (AssetMetaMapper.Multiverse != FirstMultiverse) return null;
        AssetMetaMapper.Instance.GetFileFullPath(fileName, out var meta, CommonSwitch.UseLuaBundleMode);
        return meta?.DynamicResId == FirstMultiverse ? meta : null;
    }

    /// <summary>
    /// The reason for a failure goes to the log here; the callers just return nothing.
    /// </summary>
    static bool TryResolve(string fileName, [NotNullWhen(true)] out RecoveryLuaResolution? resolution) {
        if (RecoveryLuaRuntimeContext.TryResolve(fileName, out resolution, out string? error)) return true;
        AssetLogger.ReleaseLogError($"[LuaRecovery] module={fileName} provider=ReconstructedPayload resolutionError={error} recoveredFallback=false");
        return false;
    }

    /// <summary>
    /// The file that stands in for a module: a signed one of the patch folder, which comes with its name there. With the
    /// build setting "local_lua_override", also a plain one in the writable folder, for developers.
    /// </summary>
    public static string? QaLuaOverride(string? fileName, out string? patchMember) {
        patchMember = null;
        if (string.IsNullOrEmpty(fileName)) return null;
        // "UI.Login.LoginView.lua" becomes "loginview" and so "LuaOverride/loginview.lua". The
        // extension has to go first, or the cut at the last dot would leave "lua". As the last
        // part alone counts, "ui/main" and "game.main" share one override.
        string module = fileName.ToLowerInvariant();
        if (module.EndsWith(".lua", StringComparison.Ordinal)) module = module[..^4];
        module = module[(module.AsSpan().LastIndexOfAny("./\\") + 1)..];
        string candidate = $"LuaOverride/{module}.lua";
        // The file must be listed as patched and also be on the disk. Setting patchMember tells
        // the callers to check what they load.
        if (PatchedCache.Instance.IsFilePatched(candidate) && RuntimeUtils.CombinationFullPatchPath(candidate) is var patched && File.Exists(patched)) {
            patchMember = candidate;
            return patched;
        }
        // From here on patchMember stays null, so the callers load the file without a manifest
        // check.
        if (!LauncherConfig.GetBuildConfig("local_lua_override", false)) return null;
        string path = $"{RuntimeConst.PersistentDataPath}/RodavadEzovNative/v1/VFS/{candidate}";
        if (!File.Exists(path)) return null;
        AssetLogger.ReleaseLog($"[LuaOverride] module={fileName} path={path}");
        return path;
    }

    // ---- checks of loaded modules ----

    /// <summary>A module as a plain file beside the content; none when there is no such file.</summary>
    public static string? GetRecoveryLocalLuaPath(string? moduleName) {
        if (string.IsNullOrWhiteSpace(moduleName)) return null;
        // Cuts at slashes but not at dots, unlike QaLuaOverride: "ui/login" gives "login.lua",
        // while "ui.login" gives "ui.login.lua". Backslashes are replaced because they don't
        // separate folders on every platform. A name that ends in a slash leaves nothing and gives
        // null.
        string name = Path.GetFileName(moduleName.Replace('\\', '/'));
        if (name.Length == 0) return null;
        if (!name.EndsWith(".lua", StringComparison.OrdinalIgnoreCase)) name += ".lua";
        string path = Path.Combine(Folders.Shipped, "LocalLua", name);
        return File.Exists(path) ? path : null;
    }

    /// <summary>The data begins like a pack.</summary>
    public static unsafe bool HasTq5VHeader(UnmanagedDataView data) =>
        data.pointer != 0 && data.length >= 4 && new ReadOnlySpan<byte>((void*)data.pointer, 4).SequenceEqual(Encoding.ASCII.GetBytes(Tq5VFSData.Magic));

    /// <summary>Whether what was loaded is the module itself, and not the pack around it or nothing.</summary>
    public static bool ValidateRecoveryLuaPayload(string moduleName, AssetMeta? meta, UnmanagedDataView data) {
        if (data.pointer == 0 || data.length < 1) return Refuse($"zero_length_entry module={moduleName}");
        // A module that isn't packed has no table entry to compare with, so the header alone
        // decides, and a refusal isn't logged.
        if (meta is not BytesFileMeta { CombineVfs: true } packed) return !HasTq5VHeader(data);
        var table = VFSLoader.FastGetVfsData(packed.VFSFullPath, packed.VFSFileName, packed.FileName);
        if (!table.GetBundleOffset(packed.FileNameHash, out ulong offset) || !table.GetBundleSize(packed.FileNameHash, out ulong size))
            return Refuse($"entry_hash_not_found module={moduleName} assetHash={packed.AssetHash:x}");
        var container = new FileInfo(packed.VFSFullPath);
        if (!container.Exists) return Refuse($"vfs_container_missing module={moduleName} vfs={packed.VFSFullPath}");
        ulong containerSize = (ulong)container.Length;
        // The offset is tested first, as the unsigned subtraction would wrap if it were larger
        // than the container. With a container of 1000 and an offset of 900, a size of 100 still
        // fits and 101 is refused. Adding offset and size instead could overflow.
        if (offset > containerSize || size == 0 || size > containerSize - offset)
            return Refuse($"invalid_entry_range module={moduleName} offset={offset} size={size} containerSize={containerSize}");
        string what = $"module={moduleName} assetHash={packed.AssetHash:x} vfs={packed.VFSFileName} "
            + $"offset={offset} size={size} payloadLength={data.length} containerSize={containerSize}";
        // The length is at least 1 by now, so the cast can't turn a negative number into a huge
        // one. An entry as large as its container is refused even when the lengths agree.
        if (size != (ulong)data.length || size == containerSize || HasTq5VHeader(data)) return Refuse("container_passed_instead_of_entry " + what);
        AssetLogger.ReleaseLog("[LuaRecovery] classification=ok " + what);
        return true;

        static bool Refuse(string why) {
            AssetLogger.ReleaseLogError("[LuaRecovery] classification=" + why);
            return false;
        }
    }
}
