using Engine;
using Vexmoor.Base;
using ZkAsset;

namespace Vexmoor.ZkAsset;

/// <summary>Reads single records out of a slot's file, which it keeps open. One thread at a time.</summary>
public sealed class AssetManifestStreamTools : IDisposable {
    PtrBufferReader? _ptrReader;
    UnmanagedDataView view;

    /// <summary>None, and a line in the log, when the file is not the slot's or the record is damaged.</summary>
    public FileMeta? GetFmFromManifest(string slotName, string metaName, IndexInfoData place, out string[]? depend) {
        depend = null;
        string file = AssetManifestTools.GetManifestFileName(slotName);
        try {
            if (_ptrReader == null) Open(slotName, file);
            var reader = _ptrReader!;
            if (place.Offset < 0 || place.Length < 1 || place.Length > reader.Capacity - place.Offset)
                throw new InvalidDataException($"the record of {metaName} lies outside of it");
            reader.MoveForwardOffset(place.Offset);
            var meta = AssetManifestTools.ReadRecord(reader);
            if (reader.GetPtrOffset() < place.Offset + place.Length) depend = reader.ReadAsciiArray();
            return reader.HasRunOut ? throw new InvalidDataException($"the record of {metaName} runs over its end") : meta;
        } catch (InvalidDataException e) {
            Dispose();                                  // by the next request it may have been mended
            Log.Error($"AssetManifestStreamTools {metaName} can't be read from {file}: {e.Message}");
            return null;
        }
    }

    // Only a file with the right head is kept.
    void Open(string slotName, string file) {
        view = ResourceManager.LoadPersistManifestDataView(file, out _);
        if (view.IsNull()) throw new InvalidDataException("it is missing or empty");
        var reader = new PtrBufferReader(view);
        try {
            decimal version = AssetManifestTools.ReadHead(reader);
            string stored = reader.ReadAscii();
            if (stored.Length == 0 || stored != slotName) throw new InvalidDataException($"{version} GetFmFromManifest slotKey {stored} not match {slotName}");
            _ptrReader = reader;
        } finally { if (_ptrReader == null) ResourceManager.ReleaseUnmanagedView(ref view); }
    }

    public void Dispose() {
        _ptrReader?.Dispose();
        _ptrReader = null;
        ResourceManager.ReleaseUnmanagedView(ref view);
    }
}
