/*
 * Turns the older manifest into bytes and back, as one full file or as an index and a records file
 * for a slot. The fields carry no tags, so a reader must take them in the order in which its
 * writer put them down. Reading runs inside Guarded, which makes the reader and answers an
 * InvalidDataException with null, while Count checks a number of entries against the bytes left.
 * AssetManifestStreamTools also calls ReadHead and ReadRecord, and catches for itself. ReadHead
 * stores the file's format version in a static of ResourceManifest, which WriteHead writes out.
 */
using System.Globalization;
using Client.Content;
using Engine;
using Vexmoor.Base;
using ZkAsset;

namespace Vexmoor.ZkAsset;

/// <summary>
/// Writes and reads the files of the older manifest: one with everything, and for each slot an index with the file that it points
/// into. Readers check every count and name once, here; a damaged file gives none and a line in the log.
/// </summary>
public static class AssetManifestTools {
    const int FullFile = 36_700_160;
    /// <summary>
    /// The fewest bytes that Count takes a text and a record to need. Too large a value would
    /// refuse sound files; a smaller one only lets a wrong count get further.
    /// </summary>
    const int LeastText = sizeof(ushort), LeastRecord = 30;

    public static string GetManifestFileName(string slotName) => slotName + AppConst.BundleManifestExt;
    public static string GetManifestIndexFileName(string slotName) => slotName + AppConst.BundleManifestIndex + AppConst.BundleManifestExt;

    // ---- writing ----

    /// <summary>The file with everything.</summary>
    public static byte[] SerializeToBytes(ResourceManifest manifest) {
        var writer = new ByteBufferWriter(FullFile);
        WriteHead(writer, manifest.GetBuildVersion());
        writer.WriteUInt32((uint)manifest.GetSlots().Count);
        foreach (var (key, slot) in manifest.GetSlots()) {
            writer.WriteAscii(key);
            // The cast throws for a slot of another class. A slot that has only an index reads its
            // records from its own file now, because GetFileMetas wants the whole table.
            WriteSlot(writer, (AssetManifestSlot)slot);
        }
        return writer.GetOutByteBuffer();
    }

    /// <summary>A slot as two files: the records, and the index of where each lies.</summary>
    public static (byte[] Index, byte[] Records) SerializeSlot(AssetManifestSlot slot, decimal version) {
        var records = new ByteBufferWriter(1 << 20);
        WriteHead(records, version);
        records.WriteAscii(slot.GetSlotName());
        var places = new IndexInfoData[slot.GetFileMetas().Length];
        // Offsets count from the start of the file, head included: after a head of 40 bytes,
        // records of 100 and 60 bytes lie at 40 and 140.
        int at = records.GetOutByteBuffer().Length;
        for (int i = 0; i < places.Length; i++) {
            var record = new ByteBufferWriter(256);
            WriteRecord(record, slot.GetFileMetas()[i]);
            // No flag tells whether this array follows. GetFmFromManifest knows it by the length
            // in the index: when the record ends before Offset + Length, the array comes next.
            if (slot.Depends.TryGetValue(slot.GetFileMetas()[i].name, out string[]? needed)) record.WriteUTF8Array(needed);
            byte[] bytes = record.GetOutByteBuffer();
            records.WriteBytes(bytes);
            places[i] = new(at, bytes.Length);
            at += bytes.Length;
        }
        var index = new ByteBufferWriter(1 << 20);
        index.WriteUInt32((uint)slot.Places.Count);
        // A record has several names, so the same offset and length may stand here more than once.
        foreach (var (name, place) in slot.Places) {
            index.WriteAscii(name);
            index.WriteUInt32((uint)places[place].Offset);
            index.WriteUInt32((uint)places[place].Length);
        }
        // The atlas goes before the depends here, the other way round than in WriteSlot;
        // SerializeFromBinaryBytes relies on it.
        WriteAtlas(index, slot);
        WriteDepends(index, slot);
        return (index.GetOutByteBuffer(), records.GetOutByteBuffer());
    }

    static void WriteHead(ByteBufferWriter writer, decimal version) {
        writer.WriteAscii(ResourceManifest.FILE_HEADER);
        writer.WriteAscii(ResourceManifest.FILE_FORMAT_VERSION);
        // The invariant culture keeps the decimal point the same on machines of any language.
        writer.WriteAscii(version.ToString(CultureInfo.InvariantCulture));
    }

    static void WriteSlot(ByteBufferWriter writer, AssetManifestSlot slot) {
        writer.WriteAscii(slot.GetSlotName());
        writer.WriteUInt32((uint)slot.GetFileMetas().Length);
        foreach (var meta in slot.GetFileMetas()) WriteRecord(writer, meta);
        WriteDepends(writer, slot);
        WriteAtlas(writer, slot);
        // These places are positions in the records written above, so the order of the records
        // must not change in between.
        writer.WriteUInt32((uint)slot.Places.Count);
        foreach (var (name, place) in slot.Places) {
            writer.WriteAscii(name);
            writer.WriteUInt32((uint)place);
        }
    }

    /// <summary>
    /// ReadRecord takes these fields in the same order; a change here needs the same change there,
    /// and a look at LeastRecord.
    /// </summary>
    static void WriteRecord(ByteBufferWriter writer, FileMeta meta) {
        writer.WriteAscii(meta.name);
        writer.WriteAscii(meta.variantName);
        writer.WriteAscii(meta.md5);
        writer.WriteByte((byte)meta.loadType);
        writer.WriteUInt32(meta.len);
        writer.WriteBool(meta.user);
        writer.WriteBool(meta.loaded);
        writer.WriteUInt16Array(meta.loadTypes);
        writer.WriteAscii(meta.pkgName);
        writer.WriteUTF8Array(meta.fileNames);
        writer.WriteUInt32(meta.offset);
    }

    static void WriteDepends(ByteBufferWriter writer, AssetManifestSlot slot) {
        writer.WriteUInt32((uint)slot.Depends.Count);
        foreach (var (bundle, needed) in slot.Depends) {
            writer.WriteAscii(bundle);
            writer.WriteUTF8Array(needed);
        }
    }

    static void WriteAtlas(ByteBufferWriter writer, AssetManifestSlot slot) {
        writer.WriteUInt32((uint)slot.Atlas.Count);
        foreach (var (picture, atlas) in slot.Atlas) {
            writer.WriteAscii(picture);
            writer.WriteAscii(atlas);
        }
    }

    // ---- reading the file with everything ----

    /// <summary>Also when it is packed with gzip; raw gets it unpacked. None when it is damaged.</summary>
    public static unsafe ResourceManifest? DeserializeFormBinary(byte[] bytes, out byte[] raw, SharedFloat? progress = null) {
        progress?.Set(0);
        // When unpacking gives null, the packed bytes go on as they are, and it is left to
        // ReadHead to refuse them.
        raw = ZipUtils.IsGzipCompressed(bytes) ? ZipUtils.GzipDecompress(bytes) ?? bytes : bytes;
        // The bytes are pinned only until this call returns, so the manifest must not keep a
        // pointer into them.
        fixed (byte* start = raw) return DeserializeFormPtr(new((nint)start, raw.Length), progress);
    }

    /// <summary>None when it is damaged; the name is for the log.</summary>
    public static ResourceManifest? DeserializeFormPtr(UnmanagedDataView view, SharedFloat? progress = null, string file = "manifest") =>
        Guarded(file, view, reader => {
        decimal version = ReadHead(reader);
        int count = Count(reader, 2 * LeastText);
        var slots = new Dictionary<string, AssetManifestSlot>(count);
        for (int i = 0; i < count; i++) {
            string key = reader.ReadAscii();
            // ReadSlot runs before TryAdd looks at the key, so the reader also gets past a slot
            // whose key is there already; the first one stays.
            slots.TryAdd(key, ReadSlot(reader));
            progress?.Set((float)i / count);
        }
        // With four slots the loop reports 0, 0.25, 0.5 and 0.75. This 1 comes before Guarded's
        // last check, so it does not prove that a manifest is returned.
        progress?.Set(1);
        return new ResourceManifest(version, slots);
    });

    /// <summary>The version alone; all zero for what is no manifest.</summary>
    public static AppVersion DeserializeVersionPtr(UnmanagedDataView view) =>
        AppVersion.Parse(Guarded("manifest", view, static reader => (object)ReadHead(reader)) as decimal? ?? 0);

    /// <summary>The same out of bytes in memory.</summary>
    public static unsafe AppVersion DeserializeVersionFormBinary(byte[] bytes) {
        byte[] raw = ZipUtils.IsGzipCompressed(bytes) ? ZipUtils.GzipDecompress(bytes) ?? bytes : bytes;
        fixed (byte* start = raw) return DeserializeVersionPtr(new((nint)start, raw.Length));
    }

    static AssetManifestSlot ReadSlot(PtrBufferReader reader) {
        string name = FileNames.Check(reader.ReadAscii());
        // Count throws before the array is made, so a damaged number can't ask for a huge one.
        var records = new FileMeta[Count(reader, LeastRecord)];
        for (int i = 0; i < records.Length; i++) records[i] = ReadRecord(reader);
        var depends = ReadDepends(reader);
        var atlas = ReadAtlas(reader);
        int count = Count(reader, LeastText + sizeof(uint));
        var places = new Dictionary<string, int>(count);
        for (int i = 0; i < count; i++) {
            string asset = reader.ReadAscii();
            uint place = reader.ReadUInt32();
            // Compared before the cast, so that a large number can't turn negative. With 5
            // records, 0 to 4 are accepted.
            if (place >= records.Length) throw new InvalidDataException($"\"{asset}\" names record {place} of {records.Length}");
            // A doubled name is damage here, while ReadDepends and ReadAtlas keep the first and go
            // on.
            if (!places.TryAdd(asset, (int)place)) throw new InvalidDataException($"\"{asset}\" is there twice");
        }
        return new(name, records, depends, atlas, places);
    }

    // ---- reading a slot's index ----

    /// <summary>None when it is missing or damaged.</summary>
    public static AssetManifestSlot? SerializeFromBinaryBytes(string slotName, UnmanagedDataView view, SharedFloat? progress = null) {
        if (view.IsNull()) {
            Log.Error("Serialize Manifest not found " + slotName);
            return null;
        }
        return Guarded(GetManifestIndexFileName(slotName), view, reader => {
            int count = Count(reader, LeastText + 2 * sizeof(uint));
            // An index without names counts as damaged, unlike an empty list of atlases or
            // depends.
            if (count == 0) throw new InvalidDataException($" {slotName} can not read uint 32 size in byte {count}");
            var index = new Dictionary<string, IndexInfoData>(count, StoredNames.Comparer);
            // Read in portions so that progress can be told between them: 2500 names go as 1024,
            // 1024 and 452.
            for (int i = 0; i < count; i += 1024) {
                progress?.Set((float)i / count);
                reader.ReadNamed(Math.Min(1024, count - i), index);
            }
            var atlas = ReadAtlas(reader);
            var slot = new AssetManifestSlot(slotName, index, atlas, ReadDepends(reader));
            progress?.Set(1);
            return slot;
        });
    }

    /// <summary>A slot with all its records, out of its two files; none when one is damaged. For tools.</summary>
    public static unsafe ResourceManifest? ReadSlotFiles(string slotName, byte[] index, byte[] records) {
        AssetManifestSlot? slot;
        fixed (byte* start = index) slot = SerializeFromBinaryBytes(slotName, new((nint)start, index.Length));
        if (slot == null) return null;
        fixed (byte* start = records)
            return Guarded(GetManifestFileName(slotName), new((nint)start, records.Length), reader => {
                decimal version = ReadHead(reader);
                // Names of one record share its offset, so Distinct reads it once, and Order
                // brings back the order of writing: 140, 40, 40 becomes 40, 140. ToArray runs the
                // query at once, while the reader is open.
                var metas = slot.Index!.Values.Select(static place => place.Offset).Distinct().Order().Select(offset => {
                    // Only the start is checked here; a record that runs past the end is noticed
                    // by Guarded.
                    if (offset < 0 || offset >= reader.Capacity) throw new InvalidDataException($"a record lies at byte {offset} of {reader.Capacity}");
                    reader.MoveForwardOffset(offset);
                    return ReadRecord(reader);
                }).ToArray();
                // The index knows byte offsets, not positions, so NumberNames works the places out
                // anew from the records.
                var slots = new Dictionary<string, AssetManifestSlot> {
                    [slotName] = new(slotName, metas, new(slot.Depends), new(slot.Atlas), AssetManifestSlot.NumberNames(metas))
                };
                return new ResourceManifest(version, slots);
            });
    }

    // ---- pieces ----

    /// <summary>The version that the file is of. Throws when it is no manifest.</summary>
    internal static decimal ReadHead(PtrBufferReader reader) {
        if (reader.ReadAscii() != ResourceManifest.FILE_HEADER) throw new InvalidDataException("not valid  version");
        // Changes shared state even when only the version is asked for: a later WriteHead writes
        // the format version of the file read last.
        ResourceManifest.FILE_FORMAT_VERSION = reader.ReadAscii();
        return AppVersion.ConvertNumVersion(reader.ReadAscii());
    }

    internal static FileMeta ReadRecord(PtrBufferReader reader) {
        // Initializers run in the order they are written, so the order of these assignments is the
        // file's layout and must not be rearranged.
        var meta = new FileMeta {
            name = FileNames.Check(reader.ReadAscii()), variantName = FileNames.Check(reader.ReadAscii()), md5 = FileNames.Check(reader.ReadAscii()),
            loadType = reader.ReadByte(), len = reader.ReadUInt32(), user = reader.ReadBool(), loaded = reader.ReadBool(),
            loadTypes = reader.ReadUInt16Array(), pkgName = FileNames.Check(reader.ReadAscii()),
            fileNames = reader.ReadAsciiArray(), offset = reader.ReadUInt32()
        };
        // Records are looked up by name. Zeros read past the end also give an empty name, so a cut
        // file may stop here already.
        return meta.name.Length > 0 ? meta : throw new InvalidDataException($"the record before byte {reader.GetPtrOffset()} has no name");
    }

    static Dictionary<string, string[]> ReadDepends(PtrBufferReader reader) {
        int count = Count(reader, LeastText + sizeof(uint));
        var depends = new Dictionary<string, string[]>(count);
        // Both arguments are read, key first, before TryAdd decides, so a doubled key leaves the
        // reader at the right place.
        for (int i = 0; i < count; i++) depends.TryAdd(reader.ReadAscii(), reader.ReadAsciiArray());
        return depends;
    }

    static Dictionary<string, string> ReadAtlas(PtrBufferReader reader) {
        int count = Count(reader, 2 * LeastText);
        var atlas = new Dictionary<string, string>(count);
        for (int i = 0; i < count; i++) atlas.TryAdd(reader.ReadAscii(), reader.ReadAscii());
        return atlas;
    }

    // The reader gives zeros past the end, so a wrong count would go on for ever.
    static int Count(PtrBufferReader reader, int leastBytes) {
        int left = reader.Capacity - reader.GetPtrOffset();
        if (left < sizeof(uint)) throw new InvalidDataException($"it ends at byte {reader.Capacity}, too early");
        uint count = reader.ReadUInt32();
        // The count's own 4 bytes are taken off first. With 104 bytes left and 4 for an entry, 25
        // entries pass and 26 throw. What passes fits an int, so the cast loses nothing.
        if (count <= (left - sizeof(uint)) / leastBytes) return (int)count;
        throw new InvalidDataException($"{count} entries can't follow byte {reader.GetPtrOffset()} of {reader.Capacity}");
    }

    /// <summary>
    /// Catches InvalidDataException alone; other exceptions reach the caller. The reader is
    /// disposed on the way out, so what read returns must not need it later.
    /// </summary>
    static T? Guarded<T>(string file, UnmanagedDataView view, Func<PtrBufferReader, T> read) where T : class {
        if (view.IsNull()) {
            Log.Error($"The manifest {file} is missing or empty");
            return null;
        }
        using var reader = new PtrBufferReader(view);
        try {
            var found = read(reader);
            // Reading past the end does not throw by itself, so a result may be built from zeros;
            // it is dropped here, and the catch below logs it.
            return reader.HasRunOut ? throw new InvalidDataException("it ends too early") : found;
        } catch (InvalidDataException e) {
            Log.Error($"The manifest {file} is damaged: {e.Message}");
            return null;
        }
    }
}
