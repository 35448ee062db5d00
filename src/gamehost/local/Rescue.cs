using System.Security.Cryptography;
using Engine;
using Kestrix.Logging;

namespace Kestrix.GameHost.Fake;

/// <summary>
/// A second place for a file that has to be written now and finds no room. A link beside the file leads there: it needs no room itself, and nobody else can put
/// one there.
/// </summary>
static class Rescue {
    const UnixFileMode Own = UnixFileMode.UserRead | UnixFileMode.UserWrite | UnixFileMode.UserExecute;

    // The first ones are still there when the machine has started again.
    static readonly string[] places = ["/var/tmp", Path.GetTempPath(), "/dev/shm"];

    static string LinkOf(string file) => file + ".rescued";

    /// <summary>False when there is no room anywhere.</summary>
    public static bool Write(string file, Action<FileStream> write) {
        if (OperatingSystem.IsWindows()) return false;
        foreach (string place in places) {
            string folder = Path.Combine(place, $"{Path.GetFileName(file)}-{RandomNumberGenerator.GetHexString(16, lowercase: true)}");
            try {
                string target = Path.Combine(Directory.CreateDirectory(folder, Own).FullName, Path.GetFileName(file));
                WholeFile.Make(target + ".tmp", target, write);
                Drop(file);
                File.CreateSymbolicLink(LinkOf(file), target);
                Log.Error($"There is no room for {file}: it lies in {target} until the next start, which finds it there");
                return true;
            } catch (Exception e) when (e is IOException or UnauthorizedAccessException) {
                if (Directory.Exists(folder)) Directory.Delete(folder, recursive: true);
            }
        }
        return false;
    }

    /// <summary>Where it lies, unless somebody has put another file in its place since.</summary>
    public static string? Find(string file) =>
        new FileInfo(LinkOf(file)).LinkTarget is { } rescued && File.Exists(rescued) && File.GetLastWriteTimeUtc(rescued) > File.GetLastWriteTimeUtc(file)
            ? rescued : null;

    /// <summary>The file itself has all of it again.</summary>
    public static void Drop(string file) {
        var link = new FileInfo(LinkOf(file));
        if (link.LinkTarget is not { } target) return;
        link.Delete();
        if (!File.Exists(target)) return;
        File.Delete(target);
        Directory.Delete(Path.GetDirectoryName(target)!);
    }
}
