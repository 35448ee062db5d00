using System.Security.Cryptography;
using System.Text;
using Engine;

namespace Builder;

/// <summary>What an import gave, as it lies in the cache. The data are read only when a bundle is written.</summary>
sealed record Imported(string Path, string File, List<Stamp> Read, List<Reference> References, List<ImportedAsset> Assets);

/// <summary>An asset in the cache: how it goes into a bundle, and a hash of its data.</summary>
sealed record ImportedAsset(string File, long Position, int Length, string Path, string RequestName, string Kind, bool Compress, string Hash) {
    public byte[] Data() {
        using var from = System.IO.File.OpenHandle(File);
        var data = new byte[Length];
        if (RandomAccess.Read(from, data, Position) != Length) throw new InvalidDataException($"{File} ends too early");
        return data;
    }
}

/// <summary>Keeps what was imported, so that only changed files are imported again.</summary>
sealed class ImportCache(string root, string folder) {
    const int Format = 2;

    public FileMeanings Meanings { get; } = new(root, folder);

    /// <summary>The kept result; none when the file, what another one says that it uses, or the importer has changed.</summary>
    public Imported? Find(string path, string importer) {
        string file = FileOf(path);
        if (!File.Exists(file)) return null;
        try {
            using var from = new BinaryReader(File.OpenRead(file));
            if (from.ReadInt32() != Format || from.ReadString() != importer) return null;
            var read = List(from, static r => new Stamp(r.ReadString(), r.ReadInt64(), r.ReadInt64()));
            if (Stamp.Of(root, path) != read[0] || read.Exists(s => Stamp.Of(root, s.Path) != s && !Meanings.IsSame(s))) return null;
            var references = List(from, static r => new Reference(r.ReadInt32(), r.ReadString(), r.ReadString(), r.ReadString()));
            var assets = List(from, r => new ImportedAsset(file, r.ReadInt64(), r.ReadInt32(), r.ReadString(), r.ReadString(), r.ReadString(), r.ReadBoolean(), r.ReadString()));
            return new(path, file, read, references, assets);
        } catch (Exception e) when (e is IOException or FormatException) { return null; }       // a build that was stopped may leave half a file
    }

    /// <summary>Keeps the result of an import.</summary>
    public Imported Save(Source source, string importer) {
        string file = FileOf(source.Path), made = $"{file}.{Environment.ProcessId}";
        Directory.CreateDirectory(Path.GetDirectoryName(file)!);
        using (var to = new BinaryWriter(File.Create(made))) {
            to.Write(Format);
            to.Write(importer);
            to.Write(source.Read.Count);
            foreach (var s in source.Read) { to.Write(s.Path); to.Write(s.Length); to.Write(s.Written); }
            to.Write(source.References.Count);
            foreach (var r in source.References) { to.Write(r.Line); to.Write(r.Text); to.Write(r.Kind); to.Write(r.By); }
            to.Write(source.Outputs.Count);
            // The data follow the list; how long that is, a first pass tells.
            long start = to.BaseStream.Position;
            for (int pass = 0; pass < 2; pass++) {
                long data = to.BaseStream.Position;
                to.BaseStream.Position = start;
                foreach (var o in source.Outputs) {
                    to.Write(data);
                    to.Write(o.Data.Length);
                    to.Write(o.Path);
                    to.Write(o.RequestName);
                    to.Write(o.Kind);
                    to.Write(o.Compress);
                    to.Write(Convert.ToHexString(SHA256.HashData(o.Data), 0, 16));
                    data += o.Data.Length;
                }
            }
            foreach (var o in source.Outputs) to.Write(o.Data);
        }
        WholeFile.Replace(made, file);
        return Find(source.Path, importer) ?? throw new IOException($"{source.Path} has changed while it was imported: build again");
    }

    string FileOf(string path) => Path.Combine(folder, path + ".import");

    static List<T> List<T>(BinaryReader from, Func<BinaryReader, T> read) {
        var all = new List<T>();
        for (int left = from.ReadInt32(); left > 0; left--) all.Add(read(from));
        return all;
    }
}
