using System.Security.Cryptography;
using System.Text;
using Engine;

namespace Builder;

/// <summary>
/// What the pieces of a step have given, in a file. Those that nobody needs any more stay as long as there is room, so that taking a change back costs
/// nothing.
/// </summary>
sealed class KeptPieces(string? file) {
    const int Format = 1, Room = 100_000_000;           // bytes for those

    readonly Dictionary<string, (byte[] Data, int Idle)> known = [];

    /// <summary>All pieces, in the order of their keys; those that aren't known are made.</summary>
    public byte[][] Take(IReadOnlyList<string> keys, Func<int, byte[]> make) {
        Read();
        string[] marks = [.. keys.Select(static key => Convert.ToHexString(SHA256.HashData(Encoding.UTF8.GetBytes(key)), 0, 16))];
        byte[][] all = Array.ConvertAll(marks, mark => known.TryGetValue(mark, out var one) ? one.Data : null!);
        int[] missing = [.. Enumerable.Range(0, all.Length).Where(i => all[i] == null)];
        if (missing.Length == 0) return all;
        Parallel.ForEach(missing, i => all[i] = make(i));
        foreach (string mark in known.Keys) known[mark] = (known[mark].Data, known[mark].Idle + 1);
        for (int i = 0; i < all.Length; i++) known[marks[i]] = (all[i], 0);
        if (file != null) Write(file);
        return all;
    }

    void Read() {
        if (!File.Exists(file)) return;
        try {
            using var from = new BinaryReader(new MemoryStream(File.ReadAllBytes(file)));
            if (from.ReadInt32() != Format) return;
            for (int left = from.ReadInt32(); left > 0; left--) known.Add(from.ReadString(), (from.ReadBytes(from.ReadInt32()), from.ReadInt32()));
        } catch (Exception e) when (e is IOException or FormatException) { known.Clear(); }
    }

    void Write(string file) {
        Directory.CreateDirectory(Path.GetDirectoryName(file)!);
        using (var to = new BinaryWriter(new BufferedStream(File.Create(file + ".new"), 1 << 20))) {
            long room = Room;
            var stay = known.OrderBy(static one => one.Value.Idle).Where(one => one.Value.Idle == 0 || (room -= one.Value.Data.Length) > 0).ToList();
            to.Write(Format);
            to.Write(stay.Count);
            foreach (var (mark, (data, idle)) in stay) {
                to.Write(mark);
                to.Write(data.Length);
                to.Write(data);
                to.Write(idle);
            }
        }
        WholeFile.Replace(file + ".new", file);
    }
}
