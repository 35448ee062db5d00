using System.Security.Cryptography;
using System.Text;
using Engine;

namespace Builder;

/// <summary>What an import gave, as it lies in the cache. The data are read only when a bundle is written.</summary>
sealed record Imported(string Path, string File, List<Stamp> Read, List<Reference> References, List<ImportedAsset> Assets) {
    /// <summary>What a part of an import has for the others.</summary>
    public byte[] Kept { get; init; } = [];

    /// <summary>The files in the cache that this came from: its own, and those of its parts.</summary>
    public IEnumerable<string> Files { get; init; } = [File];

    /// <summary>Tells this result from all others in the same place.</summary>
    public string Mark { get; init; } = "";
}

/// <summary>An asset in the cache: how it goes into a bundle, and a hash of its data.</summary>
sealed record ImportedAsset(string File, long Position, int Length, string Path, string RequestName, string Kind, bool Compress, string Hash) {
    public byte[] Data() {
        using var from = System.IO.File.OpenHandle(File);
        var data = new byte[Length];
        if (RandomAccess.Read(from, data, Position) != Length) throw new InvalidDataException($"{File} ends too early");
        return data;
    }
}

/// <summary>
/// Keeps what was imported, so that only what says something else is imported again; and the last few results of each file, so that taking a change back
/// costs nothing.
/// </summary>
sealed class ImportCache(string root, string folder) {
    const int Format = 3, Results = 6, LargeResults = 2, Large = 32_000_000;         // bytes
    const long Room = 60_000_000;                      // for what isn't in use

    public FileMeanings Meanings { get; } = new(root, folder);

    /// <summary>The kept result; none when the file, what another one says that it uses, or the importer has changed.</summary>
    public Imported? Find(string path, string importer) {
        for (int i = 0; i < Results; i++) if (Read(path, FileOf(path, i), importer) is { } found) return found;
        return null;
    }

    Imported? Read(string path, string file, string? importer, string? mark = null) {
        if (!File.Exists(file)) return null;
        try {
            using var from = new BinaryReader(File.OpenRead(file));
            if (from.ReadInt32() != Format || from.ReadString() != importer && importer != null) return null;
            string own = from.ReadString();
            if (mark != null && mark != own) return null;           // another result has taken its place
            var read = List(from, static r => (State: new Stamp(r.ReadString(), r.ReadInt64(), r.ReadInt64()), Meaning: r.ReadString()));
            // The file itself is told of by its lines, unless only a part of what it says counts.
            bool isPart = file.Contains('#');
            for (int i = 0; i < read.Count; i++) if (!Meanings.IsSame(read[i].State, read[i].Meaning, isExact: i == 0 && !isPart)) return null;
            var references = List(from, static r => new Reference(r.ReadInt32(), r.ReadString(), r.ReadString(), r.ReadString()));
            var parts = List(from, r => Read(path, Path.Combine(folder, r.ReadString()), null, r.ReadString()));
            if (parts.Contains(null)) return null;
            byte[] kept = from.ReadBytes(from.ReadInt32());
            var assets = List(from, r =>
                new ImportedAsset(file, r.ReadInt64(), r.ReadInt32(), r.ReadString(), r.ReadString(), r.ReadString(), r.ReadBoolean(), r.ReadString()));
            return new(
                path, file, [.. read.Select(static r => r.State), .. parts.SelectMany(static p => p!.Read)],
                [.. references, .. parts.SelectMany(static p => p!.References)],
                [.. assets, .. parts.SelectMany(static p => p!.Assets)]) {
                Kept = kept, Mark = own, Files = [file, .. parts.SelectMany(static p => p!.Files)]
            };
        } catch (Exception e) when (e is IOException or FormatException) { return null; }       // a build that was stopped may leave half a file
    }

    /// <summary>Keeps the result of an import, or of a part of one.</summary>
    public Imported Save(Source source, string importer, string? part = null) {
        string path = part == null ? source.Path : $"{source.Path}#{part}";
        int results = source.Outputs.Sum(static o => (long)o.Data.Length) > Large ? LargeResults : Results;
        string file = Enumerable.Range(0, results).Select(i => FileOf(path, i)).MinBy(static f => File.Exists(f) ? File.GetLastWriteTimeUtc(f) : default)!;
        string made = $"{file}.{Environment.ProcessId}";
        Directory.CreateDirectory(Path.GetDirectoryName(file)!);
        for (int i = 0; i < Results; i++) if (IsOutdated(FileOf(path, i))) File.Delete(FileOf(path, i));
        using (var to = new BinaryWriter(File.Create(made))) {
            to.Write(Format);
            to.Write(importer);
            to.Write(Guid.NewGuid().ToString("N"));
            to.Write(source.Read.Count);
            foreach (var s in source.Read) { to.Write(s.Path); to.Write(s.Length); to.Write(s.Written); to.Write(Meanings.Of(s)); }
            to.Write(source.References.Count);
            foreach (var r in source.References) { to.Write(r.Line); to.Write(r.Text); to.Write(r.Kind); to.Write(r.By); }
            to.Write(source.Parts.Count);
            foreach (var p in source.Parts) { to.Write(Path.GetRelativePath(folder, p.File)); to.Write(p.Mark); }
            to.Write(source.Kept.Length);
            to.Write(source.Kept);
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
        return Read(source.Path, file, importer) ?? throw new IOException($"{source.Path} has changed while it was imported: build again");
    }

    /// <summary>Of what this build had no use for, such as results of files that have gone, the latest stay.</summary>
    public void Tidy(IEnumerable<Imported> used) {
        var inUse = used.SelectMany(static u => u.Files).Where(static f => f.Length > 0).Select(Path.GetFullPath).ToHashSet();
        long room = Room;
        foreach (var idle in new DirectoryInfo(folder).EnumerateFiles("*.import", SearchOption.AllDirectories)
            .Where(f => !inUse.Contains(f.FullName)).OrderByDescending(static f => f.LastWriteTimeUtc))
            if ((room -= idle.Length) < 0) idle.Delete();
    }

    // Of an earlier builder.
    static bool IsOutdated(string file) {
        if (!File.Exists(file)) return false;
        using var from = new BinaryReader(File.OpenRead(file));
        return from.BaseStream.Length < sizeof(int) || from.ReadInt32() != Format;
    }

    string FileOf(string path, int result) => Path.Combine(folder, path + (result == 0 ? ".import" : $".{result}.import"));

    static List<T> List<T>(BinaryReader from, Func<BinaryReader, T> read) {
        var all = new List<T>();
        for (int left = from.ReadInt32(); left > 0; left--) all.Add(read(from));
        return all;
    }
}
