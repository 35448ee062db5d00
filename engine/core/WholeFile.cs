using System.Globalization;

namespace Engine;

/// <summary>Writes files that are always the old one or the new one, also when the program or the machine ends in the middle, or another program writes the same file.</summary>
public static class WholeFile {
    /// <summary>Replaces the file, or makes it. Throws what files throw; the old one is then still there.</summary>
    public static void Write(string path, ReadOnlySpan<byte> bytes) {
        string made = string.Create(CultureInfo.InvariantCulture, $"{path}.{Environment.ProcessId}.tmp");
        var file = File.Create(made);
        try {
            using (file) {
                file.Write(bytes);
                file.Flush(flushToDisk: true);          // else a machine that ends may keep the new name with nothing behind it
            }
            File.Move(made, path, overwrite: true);
        } catch {
            File.Delete(made);
            throw;
        }
    }

    /// <summary>The same, but leaves a file alone that is so already: waiting for the disk takes a while.</summary>
    public static void Update(string path, ReadOnlySpan<byte> bytes) { if (!File.Exists(path) || new FileInfo(path).Length != bytes.Length || !bytes.SequenceEqual(File.ReadAllBytes(path))) Write(path, bytes); }
}
