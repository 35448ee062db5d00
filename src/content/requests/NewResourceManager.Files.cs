using Engine;
using Vexmoor.Base;

namespace Client.Content;

// Files by path, read inside the call.
public partial class NewResourceManager {
    const string ProtocolName = "recovery.proto.pb.bytes";

    readonly Dictionary<string, FilePtrInfo> _kOpenedFileDict = new(10);

    static AssetMeta? Resolve(string name, out string fullPath) {
        AssetRecordProxy.OnAssetFirstLoad(name);
        fullPath = AssetMetaMapper.Instance.GetFileFullPath(name, out var meta, CommonSwitch.UseBundleMode);
        return meta;
    }

    // ---- open files ----

    /// <summary>An open handle at the first byte of the file. The same name gives the same one, rewound, until it is closed.</summary>
    public FilePtrInfo? OpenFile(string fileName, int security = 0) {
        if (_kOpenedFileDict.TryGetValue(fileName, out var open)) {
            AssetRecordProxy.OnAssetFirstLoad(fileName);
            open.Reset();
            return open;
        }
        if (Resolve(fileName, out _) is not { } meta) return null;
        nint file = LoadBytesUtils.GetFileIntPtrByHash(meta.AssetHash, out ulong start, out ulong size);
        if (file == 0) return null;                     // refused, or not there: nothing else takes its place
        bool isEmptyEntry = start > 0 && size == 0;
        return _kOpenedFileDict[fileName] = isEmptyEntry ? FilePtrInfo.Empty(file, (int)start) : new FilePtrInfo(file, (int)start, (int)size);
    }

    public void CloseFile(string fileName) {
        if (!_kOpenedFileDict.Remove(fileName, out var open)) return;
        if (open.FilePtr == 0) AssetLogger.ReleaseLogError("CloseFile filePtr is null! fileName:" + fileName);
        else open.CloseFile();
    }

    public void CloseFile(nint filePtr) {
        if (filePtr == 0) return;
        foreach (var (name, open) in _kOpenedFileDict)
            if (open.FilePtr == filePtr) {
                CloseFile(name);
                return;
            }
    }

    public void CloseAllFile() { foreach (string name in _kOpenedFileDict.Keys.ToArray()) CloseFile(name); }

    // ---- whole files ----

    /// <summary>In native memory that the caller gives back with <see cref="ReleaseUnmanagedView"/>; the null view for an unknown name.</summary>
    public UnmanagedDataView LoadDataViewFromFile(string fileName) =>
        Resolve(fileName, out _) is { } meta ? LoadBytesUtils.LoadDataFromByHash(meta.AssetHash) : UnmanagedDataView.NullValue;

    public void ReleaseUnmanagedView(ref UnmanagedDataView data) => LoadBytesUtils.ReleaseUnmanagedView(ref data);

    /// <summary>As UTF-8; the empty text for an unknown name.</summary>
    public string LoadStringFromFile(string name) => Resolve(name, out _) is { } meta ? LoadBytesUtils.LoadStringFromByHash(meta.AssetHash) ?? "" : "";

    /// <summary>None for an unknown name.</summary>
    public byte[]? LoadByteFromFile(string name) {
        if (name.Equals(ProtocolName, StringComparison.OrdinalIgnoreCase)) return LoadProtocol();
        return Resolve(name, out _) is { } meta ? LoadBytesUtils.LoadByteFromByHash(meta.AssetHash) : null;
    }

    static byte[]? LoadProtocol() {
        if (RecoveryLuaRuntimeContext.TryReadContent("Protocol/proto.pb.bytes", out byte[]? bytes, out string? error)) {
            AssetLogger.ReleaseLog($"[ProtoRecovery] classification=current_content payloadLength={bytes.Length}");
            return bytes;
        }
        AssetLogger.ReleaseLogError("[ProtoRecovery] classification=current_content_missing error=" + error);
        string path = Path.Combine(Folders.Shipped, "LocalProto", "proto.pb.bytes");
        if (!File.Exists(path)) {
            AssetLogger.ReleaseLogError("[ProtoRecovery] classification=local_source_missing path=" + path);
            return null;
        }
        bytes = File.ReadAllBytes(path);
        AssetLogger.ReleaseLog($"[ProtoRecovery] classification=local_source path={path} payloadLength={bytes.Length}");
        return bytes;
    }
}
