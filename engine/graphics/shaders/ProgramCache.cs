using System.Security.Cryptography;
using System.Text;
using Silk.NET.OpenGL;

namespace Engine.Graphics;

/// <summary>Compiled programs on disk, under a name made of their text and the driver.</summary>
internal static unsafe class ProgramCache {
    const int MostBytes = 64 << 20;

    /// <summary>Fills the program from an earlier run; false when there is none that this driver takes.</summary>
    public static bool Load(GlContext context, uint program, List<(ShaderType, string)> stages) {
        if (context.Int(GetPName.NumProgramBinaryFormats) == 0) return false;
        try {
            var path = PathOf(context, stages);
            if (!File.Exists(path)) return false;
            var data = File.ReadAllBytes(path);
            if (data.Length < 5) return false;
            fixed (byte* from = data) context.Gl.ProgramBinary(program, (GLEnum)BitConverter.ToUInt32(data), from + 4, (uint)data.Length - 4);
            return context.Gl.GetProgram(program, ProgramPropertyARB.LinkStatus) != 0;
        } catch (IOException) { return false; } catch (UnauthorizedAccessException) { return false; }
    }

    public static void Save(GlContext context, uint program, List<(ShaderType, string)> stages) {
        if (context.Int(GetPName.NumProgramBinaryFormats) == 0) return;
        uint length = (uint)context.Gl.GetProgram(program, (ProgramPropertyARB)GLEnum.ProgramBinaryLength);
        if (length == 0 || length > MostBytes) return;
        var data = new byte[length + 4];
        GLEnum format;
        fixed (byte* to = data) context.Gl.GetProgramBinary(program, length, out length, out format, to + 4);
        BitConverter.TryWriteBytes(data, (uint)format);
        var path = PathOf(context, stages);
        try {
            Directory.CreateDirectory(Path.GetDirectoryName(path)!);
            var draft = $"{path}.{Environment.ProcessId}";
            File.WriteAllBytes(draft, data);            // moved when whole, since another run may be reading
            File.Move(draft, path, overwrite: true);
        } catch (Exception e) when (e is IOException or UnauthorizedAccessException) { Log.Info($"Compiled shaders can't be kept: {e.Message}"); }
    }

    static string PathOf(GlContext context, List<(ShaderType, string)> stages) {
        using var hash = IncrementalHash.CreateHash(HashAlgorithmName.SHA256);
        hash.AppendData(Encoding.UTF8.GetBytes($"{context.Name}\n{context.Vendor}\n{context.Version}\n"));
        foreach (var (type, text) in stages) hash.AppendData(Encoding.UTF8.GetBytes($"{type}\n{text}\n"));
        return $"{Folders.Cache}/shaders/{Convert.ToHexString(hash.GetHashAndReset().AsSpan(0, 16))}";
    }
}
