using System.Diagnostics;
using System.Globalization;

namespace Engine;

/// <summary>
/// Writes files that are always the old one or the new one, also when the program or the machine ends in the middle, or another program writes the same
/// file.
/// </summary>
public static partial class WholeFile {
    static int writers;

    /// <summary>Somebody writes what would be lost: whoever would end the program by force waits.</summary>
    public static bool IsWriting => Volatile.Read(ref writers) > 0;

    /// <summary>For writing that takes longer than that of a file or two.</summary>
    public static void WriteInPeace(Action write) {
        Interlocked.Increment(ref writers);
        try { write(); } finally { Interlocked.Decrement(ref writers); }
    }

    /// <summary>Replaces the file, or makes it. Throws what files throw; the old one is then still there.</summary>
    public static void Write(string path, ReadOnlySpan<byte> bytes) {
        string made = string.Create(CultureInfo.InvariantCulture, $"{path}.{Environment.ProcessId}.tmp");
        var file = File.Create(made);
        try {
            using (file) {
                file.Write(bytes);
                file.Flush(flushToDisk: true);          // else a machine that ends may keep the new name with nothing behind it
            }
            Replace(made, path);
        } catch {
            File.Delete(made);
            throw;
        }
        DropLeft(path);
    }

    // What programs that were killed in the middle have left beside it.
    static void DropLeft(string path) {
        string name = Path.GetFileName(path) + ".";
        try {
            foreach (string left in Directory.EnumerateFiles(Path.GetDirectoryName(Path.GetFullPath(path))!, name + "*.tmp"))
                if (MakerOf(left, name) is { } maker && !IsRunning(maker))
                    File.Delete(left);
        } catch (Exception e) when (e is IOException or UnauthorizedAccessException) {
            Log.Warning($"What an earlier run has left beside {path} stays: {e.Message}");
        }
    }

    static int? MakerOf(string file, string name) {
        var number = Path.GetFileNameWithoutExtension(file).AsSpan(name.Length);
        return int.TryParse(number, NumberStyles.None, CultureInfo.InvariantCulture, out int maker) ? maker : null;
    }

    /// <summary>Whether the program that has put its number into a file's name still runs.</summary>
    public static bool IsRunning(int process) {
        try { using var found = Process.GetProcessById(process); return true; } catch (ArgumentException) { return false; }
    }

    /// <summary>The same, but leaves a file alone that is so already: waiting for the disk takes a while.</summary>
    public static void Update(string path, ReadOnlySpan<byte> bytes) {
        bool isSo = File.Exists(path) && new FileInfo(path).Length == bytes.Length && bytes.SequenceEqual(File.ReadAllBytes(path));
        if (!isSo) Write(path, bytes);
    }
}
