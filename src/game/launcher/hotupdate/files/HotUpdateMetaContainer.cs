/*
 * Holds the records of update files in file order, found by name and both version numbers, and
 * turns them into bytes and back. Open is for bytes that come with a signature: it verifies them,
 * parses them through LoadFromBytes and then checks the names in each record. LoadFromBytes and
 * SaveToBytes share one layout, a count and then the records.
 */
using System.Diagnostics.CodeAnalysis;
using System.Globalization;
using Engine;
using Tq5.Security;

namespace Vexmoor.Tidecore;

/// <summary>The list of all files of code updates. Only a signed one may be used: what it names is run.</summary>
public sealed class HotUpdateMetaContainer {
    readonly OrderedDictionary<string, HotfixUpdateMeta> records = [];

    /// <summary>In the order of the file.</summary>
    public IReadOnlyDictionary<string, HotfixUpdateMeta> AllHotfixMeta => records;

    /// <summary>
    /// For example a.dll, 3 and 12 give a.dll_3_12, so one file can have a record for each version.
    /// </summary>
    public static string GetKey(string fileName, uint mainVersion, uint hotUpdateVersion) =>
        string.Create(CultureInfo.InvariantCulture, $"{fileName}_{mainVersion}_{hotUpdateVersion}");

    /// <summary>None, with the reason in the log, unless the game's key has signed it and every name stays in its folder.</summary>
    public static HotUpdateMetaContainer? Open(byte[]? bytes, byte[]? signature, RsaPublicKey key) {
        if (bytes == null || signature == null) return null;
        // This comes before the parsing, so bytes that fail it don't reach the reader.
        if (!RsaPkcs1Sha256.Verify(key, bytes, signature)) {
            TidecoreLogger.LogError("[MetaContainer] refused: the signature does not verify");
            return null;
        }
        try {
            var container = new HotUpdateMetaContainer();
            container.LoadFromBytes(bytes);
            foreach (var meta in container.records.Values) {
                PatchPathRules.ValidateMemberPath(meta.FileName);
                PatchPathRules.ValidateMemberPath(meta.PackageName);
            }
            // A list without records counts as none, so a container from here has a first record
            // for ExtractVersionInfo.
            return container.records.Count > 0 ? container : null;
        } catch (Exception e) when (e is InvalidOperationException or PatchManifestException) {
            TidecoreLogger.LogError("[MetaContainer] refused: " + e.Message);
            return null;
        }
    }

    /// <summary>Throws when it ends too early.</summary>
    public void LoadFromBytes(byte[]? bytes) {
        // Empty input leaves the records from before in place, because they are cleared only after
        // this check.
        if (bytes is not { Length: > 0 }) {
            TidecoreLogger.LogError("[MetaContainer] Empty bytes");
            return;
        }
        records.Clear();
        using var reader = new ByteBufferReader(bytes);
        // A count higher than the records that follow ends in the reader's exception; the records
        // read until then stay in the container.
        for (uint left = reader.ReadUInt32(); left > 0; left--) {
            var meta = new HotfixUpdateMeta();
            meta.ReadBuffer(reader);
            string key = GetKey(meta.FileName, meta.MainVersion, meta.HotUpdateVersion);
            // The first of two records with the same key stays, and the later one is only logged.
            if (!records.TryAdd(key, meta)) TidecoreLogger.LogWarning("[MetaContainer] Duplicate key when loading: " + key);
        }
    }

    public byte[] SaveToBytes() {
        var writer = new ByteBufferWriter();
        writer.WriteUInt32((uint)records.Count);
        foreach (var meta in records.Values) meta.WriteBuffer(writer);
        return writer.GetOutByteBuffer();
    }

    public void SaveToFile(string path) => Save(path, SaveToBytes());

    internal static void Save(string path, byte[] bytes) {
        // The path needs a folder part, since CreateDirectory refuses an empty name. A folder that
        // exists already is no error.
        Directory.CreateDirectory(Path.GetDirectoryName(path)!);
        WholeFile.Write(path, bytes);
    }

    /// <summary>Those of the first record.</summary>
    public bool ExtractVersionInfo(out uint mainVersion, out uint hotUpdateVersion) {
        // Without records both numbers are 0 and the answer is false.
        var first = records.Count > 0 ? records.GetAt(0).Value : null;
        (mainVersion, hotUpdateVersion) = (first?.MainVersion ?? 0, first?.HotUpdateVersion ?? 0);
        return first != null;
    }

    /// <summary>
    /// The list is new but its records are those of the container, so a change to one shows in
    /// both.
    /// </summary>
    public List<HotfixUpdateMeta> GetFilesByVersion(uint mainVersion, uint hotUpdateVersion) =>
        [.. records.Values.Where(meta => meta.MainVersion == mainVersion && meta.HotUpdateVersion == hotUpdateVersion)];

    /// <summary>The record of a file in one version.</summary>
    public bool TryGet(string fileName, uint mainVersion, uint hotUpdateVersion, [NotNullWhen(true)] out HotfixUpdateMeta? meta) =>
        records.TryGetValue(GetKey(fileName, mainVersion, hotUpdateVersion), out meta);
}
