using System.Security.Cryptography;
using System.Text;
using Silk.NET.OpenGL;

namespace Engine.Graphics;

/// <summary>Compiled programs on disk, under a name made of their text and the driver.</summary>
internal static unsafe class ProgramCache {
    const int MostBytes = 64 << 20, HeadBytes = 12;     // mark, length of the file, the driver's format
    const int MostFiles = 2000;
    const uint Mark = 0x47525045;

    /// <summary>The driver gives its programs away.</summary>
    public static bool IsPossible(GlContext context) => context.Int(GetPName.NumProgramBinaryFormats) > 0;

    /// <summary>Fills the program from an earlier run; false when there is none that this driver takes.</summary>
    public static bool Load(GlContext context, uint program, List<(ShaderType, string)> stages) {
        if (!IsPossible(context)) return false;
        try {
            var path = PathOf(context, stages);
            if (!File.Exists(path)) return false;
            return Fill(context.Gl, program, File.ReadAllBytes(path));
        } catch (IOException) { return false; } catch (UnauthorizedAccessException) { return false; }
    }

    /// <summary>Fills the program with what <see cref="Copy"/> gave; false when the driver doesn't take it.</summary>
    public static bool Fill(GL gl, uint program, byte[] data) {
        if (data.Length <= HeadBytes || BitConverter.ToUInt32(data) != Mark || BitConverter.ToInt32(data, 4) != data.Length) return false;
        fixed (byte* from = data) gl.ProgramBinary(program, (GLEnum)BitConverter.ToUInt32(data, 8), from + HeadBytes, (uint)(data.Length - HeadBytes));
        return gl.GetProgram(program, ProgramPropertyARB.LinkStatus) != 0;
    }

    /// <summary>A compiled program as the driver gives it away, for a later run or another connection; empty when it doesn't.</summary>
    public static byte[] Copy(GL gl, uint program) {
        uint length = (uint)gl.GetProgram(program, (ProgramPropertyARB)GLEnum.ProgramBinaryLength);
        if (length == 0 || length > MostBytes) return [];
        var data = new byte[length + HeadBytes];
        GLEnum format;
        fixed (byte* to = data) gl.GetProgramBinary(program, length, out length, out format, to + HeadBytes);
        BitConverter.TryWriteBytes(data, Mark);
        BitConverter.TryWriteBytes(data.AsSpan(4), data.Length);
        BitConverter.TryWriteBytes(data.AsSpan(8), (uint)format);
        return data;
    }

    /// <summary>Whether an earlier run, or this one, has kept it.</summary>
    public static bool Has(GlContext context, List<(ShaderType, string)> stages) => IsPossible(context) && File.Exists(PathOf(context, stages));

    public static void Save(GlContext context, uint program, List<(ShaderType, string)> stages) {
        if (!IsPossible(context)) return;
        var data = Copy(context.Gl, program);
        if (data.Length == 0) return;
        var path = PathOf(context, stages);
        try {
            Prune(Path.GetDirectoryName(path)!);
            Directory.CreateDirectory(Path.GetDirectoryName(path)!);
            var draft = $"{path}.{Environment.ProcessId}.{Environment.CurrentManagedThreadId}";
            File.WriteAllBytes(draft, data);            // moved when whole, since another run may be reading
            WholeFile.Replace(draft, path);
        } catch (Exception e) when (e is IOException or UnauthorizedAccessException) { Log.Info($"Compiled shaders can't be kept: {e.Message}"); }
    }

    // Once a run: of very many only the newer half stays.
    static void Prune(string folder) {
        if (!Directory.Exists(folder) || Interlocked.Exchange(ref pruned, 1) != 0) return;
        var all = new DirectoryInfo(folder).GetFiles();
        if (all.Length < MostFiles) return;
        foreach (var file in all.OrderBy(static f => f.LastWriteTimeUtc).Take(all.Length / 2)) file.Delete();
    }
    static int pruned;

    static string PathOf(GlContext context, List<(ShaderType, string)> stages) {
        using var hash = IncrementalHash.CreateHash(HashAlgorithmName.SHA256);
        hash.AppendData(Encoding.UTF8.GetBytes($"{context.Name}\n{context.Vendor}\n{context.Version}\n"));
        foreach (var (type, text) in stages) hash.AppendData(Encoding.UTF8.GetBytes($"{type}\n{text}\n"));
        return $"{Folders.Cache}/shaders/{Convert.ToHexString(hash.GetHashAndReset().AsSpan(0, 16))}";
    }
}
