using System.Runtime.InteropServices;
using Engine;
using Vexmoor;
using Vexmoor.Base;
using Vexmoor.Runtime.NewRuntimeSystem;

namespace Client.Content;

/// <summary>
/// Reads content files. By key, the patched copy goes first, and when that is refused there is nothing; then the pack,
/// then the file of its own. What is handed out belongs to the caller, who gives it back here.
/// </summary>
public static class LoadBytesUtils {
    // ---- by path ----

    /// <summary>The null view for a file that is missing or empty.</summary>
    public static UnmanagedDataView LoadDataFromFilePath(string? filePath, bool security) =>
        string.IsNullOrEmpty(filePath) ? UnmanagedDataView.NullValue : FileStreamNI.ReadFileData(filePath, security);

    public static byte[]? LoadByteFromFilePath(string? filePath) => ToBytes(LoadDataFromFilePath(filePath, false));

    /// <summary>As UTF-8; the empty text when there is none.</summary>
    public static string LoadStringFromFilePath(string? filePath) {
        var view = LoadDataFromFilePath(filePath, false);
        if (!view.IsNull()) return ToText(view);
        AssetLogger.ReleaseLogError($"load string {filePath} from ptr is null");
        return "";
    }

    public static nint GetFileIntPtr(string filePath, bool security = false) {
        nint file = FileStreamNI.GetFileIntPtr(filePath, security);
        if (file == 0) AssetLogger.ReleaseLogError("GetFileIntPtr Error! ptr is null, file: " + filePath);
        return file;
    }

    /// <summary>Mapped into memory, or only opened.</summary>
    public static MMapPtr ApplyMMapPtrByPath(string filePath, bool useMMapPtr) => FileStreamNI.ApplyMMapPtr(filePath, useMMapPtr);

    public static void ReleaseUnmanagedView(ref UnmanagedDataView data) {
        if (data.IsNull()) AssetLogger.ReleaseLogError("[ReleaseUnmanagedView] data.IsNull, " + Environment.StackTrace);
        else FileStreamNI.FreeFileData(ref data);
    }

    public static void ReleaseMMapPtr(in MMapPtr mmapPtr) => FileStreamNI.ReleaseMMapPtr(mmapPtr);

    static unsafe byte[]? ToBytes(UnmanagedDataView view) {
        if (view.IsNull()) return null;
        byte[] bytes = new ReadOnlySpan<byte>((void*)view.pointer, view.length).ToArray();
        ReleaseUnmanagedView(ref view);
        return bytes;
    }

    static string ToText(UnmanagedDataView view) {
        string text = FileStreamNI.PtrToUTF8String(view.pointer, view.length);
        ReleaseUnmanagedView(ref view);
        return text;
    }

    // ---- by the key of the asset ----

    // The same variant that a look-up of the path gives.
    static AssetMeta? MetaOf(ulong hash, out string? patched) {
        var meta = AssetMetaMapper.Instance.GetAssetMeta(hash, 0, AssetMetaMapper.CustomQuality);
        patched = meta != null && PatchedCache.Instance.IsFilePatched(meta.FileName) ? RuntimeUtils.CombinationFullPatchPath(meta.FileName) : null;
        return meta;
    }

    /// <summary>A handle of the file that holds the resource, and its place in there. Size and offset 0 mean the whole file.</summary>
    public static nint GetFileIntPtrByHash(ulong hash, out ulong startOffset, out ulong fileSize) {
        startOffset = fileSize = 0;
        if (MetaOf(hash, out string? patched) is not { } meta) return 0;
        if (patched != null) return PatchManifestRuntime.CheckFileBeforeMap(meta.FileName, patched) ? GetFileIntPtr(patched) : 0;
        if (meta.CombineVfs) {
            if (meta is not BytesFileMeta packed) return 0;
            var data = VFSLoader.FastGetVfsData(meta.VFSFullPath, meta.VFSFileName, "");
            return data.GetBundleOffset(packed.FileNameHash, out startOffset) && data.GetBundleSize(packed.FileNameHash, out fileSize)
                && VFSLoader.TryOpenRange(meta.VFSFullPath, startOffset, fileSize, out nint pack, out _) ? pack : 0;
        }
        nint file = GetFileIntPtr(meta.VFSFullPath);
        if (file == 0) BaseContentHealth.ReportBaseReadFailure("file pointer");
        return file;
    }

    public static UnmanagedDataView LoadDataFromByHash(ulong hash) {
        if (MetaOf(hash, out string? patched) is not { } meta) return UnmanagedDataView.NullValue;
        if (patched != null) return Accepted(LoadDataFromFilePath(patched, false), meta.FileName);
        var view = !meta.CombineVfs ? LoadDataFromFilePath(meta.VFSFullPath, false)
            : meta is BytesFileMeta packed ? VFSLoader.LoadDataViewFromVFS(packed) : UnmanagedDataView.NullValue;
        if (view.IsNull()) BaseContentHealth.ReportBaseReadFailure("data view");
        return view;
    }

    static UnmanagedDataView Accepted(UnmanagedDataView view, string fileName) {
        if (view.IsNull() || PatchManifestRuntime.CheckLoadedMemory(fileName, view.pointer, view.length)) return view;
        ReleaseUnmanagedView(ref view);
        return UnmanagedDataView.NullValue;
    }

    public static byte[]? LoadByteFromByHash(ulong hash) {
        if (MetaOf(hash, out string? patched) is not { } meta) return null;
        if (patched != null) return LoadByteFromFilePath(patched) is { } copy && PatchManifestRuntime.CheckLoadedBytes(meta.FileName, copy) ? copy : null;
        if (meta.CombineVfs && meta is not BytesFileMeta) {
            AssetLogger.ReleaseLogError($"LoadByteFromByHash error, meta is not BytesFileMeta, hash: {hash}");
            return null;
        }
        byte[]? bytes = meta.CombineVfs ? VFSLoader.LoadBytesFromVFS((BytesFileMeta)meta) : LoadByteFromFilePath(meta.VFSFullPath);
        if (bytes == null) BaseContentHealth.ReportBaseReadFailure(meta.CombineVfs ? "vfs bytes" : "bytes");
        return bytes;
    }

    /// <summary>None when the pack can't be read; the empty text in all other cases without one.</summary>
    public static string? LoadStringFromByHash(ulong hash) {
        if (MetaOf(hash, out string? patched) is not { } meta) return null;
        if (patched != null) return Accepted(LoadDataFromFilePath(patched, false), meta.FileName) is var view && view.IsNull() ? "" : ToText(view);
        if (!meta.CombineVfs) return LoadStringFromFilePath(meta.VFSFullPath);
        if (meta is BytesFileMeta packed) return VFSLoader.LoadFileFromVFS(packed);
        AssetLogger.ReleaseLogError($"LoadStringFromByHash error, meta is not BytesFileMeta, hash: {hash}");
        return "";
    }

    /// <summary>The patched copy mapped, the shipped file only opened. Such files never lie in packs.</summary>
    public static MMapPtr ApplyMMapPtr(ulong hash) {
        if (MetaOf(hash, out string? patched) is not { } meta) return MMapPtr.Zero;
        if (patched != null) {
            var map = ApplyMMapPtrByPath(patched, true);
            if (map.IsInvalid || map.mmapPtr == 0 || PatchManifestRuntime.CheckLoadedMemory(meta.FileName, map.mmapPtr, map.size)) return map;
            ReleaseMMapPtr(map);
            return MMapPtr.Zero;
        }
        if (!meta.CombineVfs) return ApplyMMapPtrByPath(meta.VFSFullPath, false);
        AssetLogger.ReleaseLogError($"{AssetPathMapper.Instance.GetNameByHash(hash)} lies in a pack and can't be opened as a file");
        return MMapPtr.Zero;
    }
}
