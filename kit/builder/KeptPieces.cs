using System.Security.Cryptography;
using System.Text;
using Engine;

namespace Builder;

/// <summary>
/// What the pieces of a step have given, in a file: new ones are added at its end. Those that nobody needs any more stay as long as there is room, so that
/// taking a change back costs nothing.
/// </summary>
sealed class KeptPieces(string? file) {
    const int Format = 1, Room = 40_000_000;            // bytes for those

    readonly record struct Place(long Start, int Length);

    /// <summary>All pieces, in the order of their keys; those that aren't known are made.</summary>
    public byte[][] Take(IReadOnlyList<string> keys, Func<int, byte[]> make) {
        string[] marks = [.. keys.Select(static key => Convert.ToHexString(SHA256.HashData(Encoding.UTF8.GetBytes(key)), 0, 16))];
        using var kept = file == null ? null : Open(file);
        var known = kept == null ? [] : Find(kept);
        byte[][] all = Array.ConvertAll(marks, mark => known.TryGetValue(mark, out var place) ? Read(kept!, place) : null!);
        int[] missing = [.. Enumerable.Range(0, all.Length).Where(i => all[i] == null)];
        if (missing.Length == 0) return all;
        if (missing.Length == 1) all[missing[0]] = make(missing[0]);            // here, since what is a single piece may need this thread
        else Parallel.ForEach(missing, i => all[i] = make(i));
        if (kept == null) return all;
        var to = new BinaryWriter(kept);
        foreach (int i in missing) if (!known.ContainsKey(marks[i])) known[marks[i]] = Add(to, marks[i], all[i]);
        to.Flush();
        if (kept.Length > marks.Distinct().Sum(mark => (long)known[mark].Length) + Room) Shrink(kept, known, [.. marks]);
        return all;
    }

    static FileStream Open(string file) {
        Directory.CreateDirectory(Path.GetDirectoryName(file)!);
        return new(file, FileMode.OpenOrCreate, FileAccess.ReadWrite, FileShare.Delete);
    }

    // Leaves the stream behind the last whole piece: a build that was stopped may leave a part of one.
    static Dictionary<string, Place> Find(FileStream kept) {
        var known = new Dictionary<string, Place>();
        var from = new BinaryReader(kept);
        long end = 0;
        try {
            if (kept.Length >= 2 * sizeof(int) && from.ReadInt32() == Format) {
                from.ReadInt32();
                for (end = kept.Position; end < kept.Length; end = kept.Position) {
                    string mark = from.ReadString();
                    var place = new Place(kept.Position + sizeof(int), from.ReadInt32());
                    if (place.Length < 0 || place.Start + place.Length + sizeof(int) > kept.Length) break;
                    kept.Position = place.Start + place.Length + sizeof(int);
                    known[mark] = place;
                }
            }
        } catch (Exception e) when (e is IOException or FormatException) { }
        if (end < kept.Length) kept.SetLength(end);     // else the file stays as it was written
        kept.Position = end;
        if (end == 0) kept.Write([.. BitConverter.GetBytes(Format), .. new byte[sizeof(int)]]);
        return known;
    }

    static byte[] Read(FileStream kept, Place place) {
        byte[] data = GC.AllocateUninitializedArray<byte>(place.Length);
        return RandomAccess.Read(kept.SafeFileHandle, data, place.Start) == data.Length ? data : throw new IOException($"{kept.Name} ends too early");
    }

    static Place Add(BinaryWriter to, string mark, byte[] data) {
        to.Write(mark);
        to.Write(data.Length);
        to.Flush();
        var place = new Place(to.BaseStream.Position, data.Length);
        to.Write(data);
        to.Write(0);                                    // earlier builders counted by it
        return place;
    }

    // Of what isn't needed now the latest half stays.
    static void Shrink(FileStream kept, Dictionary<string, Place> known, HashSet<string> needed) {
        long room = Room / 2;
        var stay = known.OrderByDescending(static one => one.Value.Start).Where(one => needed.Contains(one.Key) || (room -= one.Value.Length) > 0)
            .OrderBy(static one => one.Value.Start).ToList();
        using (var to = new BinaryWriter(File.Create(kept.Name + ".new"))) {
            to.Write(Format);
            to.Write(0);
            foreach (var (mark, place) in stay) Add(to, mark, Read(kept, place));
        }
        kept.Dispose();
        WholeFile.Replace(kept.Name + ".new", kept.Name);
    }
}
