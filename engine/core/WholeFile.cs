namespace Engine;

/// <summary>Writes files that are always the old one or the new one, also when the program or the machine ends in the middle.</summary>
public static class WholeFile {
    /// <summary>Replaces the file, or makes it. Throws what files throw; the old one is then still there.</summary>
    public static void Write(string path, ReadOnlySpan<byte> bytes) {
        string made = path + ".tmp";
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
}
