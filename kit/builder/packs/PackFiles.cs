using System.Text;
using Client.Content;
using Engine.Assets;
using ZkAsset;

namespace Builder;

/// <summary>A record of the asset index: a resource, and the file that holds it.</summary>
readonly record struct IndexRecord(ulong Asset, LoadType Type, ushort Package, ulong File, ulong Pack);

/// <summary>Writes the files that the resource runtime finds content by.</summary>
static class PackFiles {
    const int HeaderBytes = 24;

    /// <summary>Files back to back, and a table of where they begin.</summary>
    public static void WritePack(string path, IReadOnlyList<(ulong Key, byte[] Data)> files) {
        using var to = new BinaryWriter(File.Create(path));
        long table = HeaderBytes + files.Sum(static f => (long)f.Data.Length), tableBytes = 12 + 16L * files.Count;
        if (table + tableBytes > int.MaxValue) throw new InvalidDataException($"{path} would be too large");
        to.Write(Encoding.ASCII.GetBytes(Tq5VFSData.Magic));
        to.Write(1);
        to.Write((ulong)table);
        to.Write((ulong)tableBytes);
        foreach (var (_, data) in files) to.Write(data);
        to.Write(files.Count);
        ulong at = HeaderBytes;
        foreach (var (key, data) in files) {
            to.Write(key);
            to.Write(at);
            at += (ulong)data.Length;
        }
        to.Write(at);
    }

    /// <summary>Where each resource is, and which files go by their own paths. Variants of one keep their order.</summary>
    public static void WriteIndex(
        string path, IReadOnlyCollection<IndexRecord> bundles, IReadOnlyCollection<IndexRecord> files, IReadOnlyCollection<string> paths) {
        using var to = new BinaryWriter(File.Create(path));
        WriteRecords(to, bundles);
        WriteRecords(to, files);
        to.Write(paths.Count);
        foreach (string own in paths) {
            WriteText(to, own);
            to.Write(GameAsset.Base);
        }
    }

    /// <summary>The same for one kind alone.</summary>
    public static void WriteRecords(string path, IReadOnlyCollection<IndexRecord> records) {
        using var to = new BinaryWriter(File.Create(path));
        WriteRecords(to, records);
    }

    static void WriteRecords(BinaryWriter to, IReadOnlyCollection<IndexRecord> records) {
        to.Write(records.Count);
        foreach (var record in records) {
            to.Write(record.Asset);
            to.Write((byte)record.Type);
            to.Write(record.Package);
            to.Write(record.File);
            to.Write(record.Pack);
        }
    }

    /// <summary>Which bundles each bundle needs.</summary>
    public static void WriteManifest(string path, IReadOnlyCollection<(ulong Bundle, ulong[] Needs)> bundles) {
        using var to = new BinaryWriter(File.Create(path));
        to.Write(bundles.Count);
        foreach (var (bundle, needs) in bundles) {
            to.Write(bundle);
            to.Write(needs.Length);
            foreach (ulong need in needs) to.Write(need);
        }
    }

    /// <summary>The packages that may come later, with their files.</summary>
    public static void WritePackages(string path, IReadOnlyCollection<(ushort Id, string Key, List<string> Files)> packages) {
        using var to = new BinaryWriter(File.Create(path));
        to.Write(packages.Count);
        foreach (var (id, key, files) in packages) {
            to.Write(id);
            WriteText(to, key);
            to.Write(files.Count);
            foreach (string file in files) WriteText(to, file);
        }
    }

    static void WriteText(BinaryWriter to, string text) {
        to.Write((ushort)text.Length);
        to.Write(Encoding.ASCII.GetBytes(text));
    }
}
