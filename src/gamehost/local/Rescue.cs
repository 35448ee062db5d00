using System.Security.Cryptography;
using Engine;
using Kestrix.Logging;

namespace Kestrix.GameHost.Fake;

/// <summary>
/// A second place for a file that has to be written now and finds no room. A link beside the file leads there: it needs no room itself, and nobody else can put
/// one there. Whoever copies the folder may get a plain file in its place, with any time; so its name says from which state of the file it goes on.
/// </summary>
static class Rescue {
    const UnixFileMode Own = UnixFileMode.UserRead | UnixFileMode.UserWrite | UnixFileMode.UserExecute;
    const string Ending = ".rescued", Memory = "/dev/shm";

    static readonly string[] places = ["/var/tmp", Path.GetTempPath(), Memory];

    /// <summary>Gives the link; none when there is no room anywhere.</summary>
    public static string? Write(string file, Action<FileStream> write) {
        if (OperatingSystem.IsWindows()) return null;
        string link = LinkOf(file);
        foreach (string place in places) {
            string folder = Path.Combine(place, $"{Path.GetFileName(file)}-{RandomNumberGenerator.GetHexString(16, lowercase: true)}");
            try {
                string target = Path.Combine(Directory.CreateDirectory(folder, Own).FullName, Path.GetFileName(file));
                WholeFile.Make(target + ".tmp", target, write);
                File.CreateSymbolicLink(link + ".new", target);
                Drop(link);
                File.Move(link + ".new", link);
                string until = place == Memory ? "the machine ends. Make room, and start it again before that" : "the next start, which finds it there";
                Log.Error($"There is no room for {file}: it lies in {target} until {until}");
                return link;
            } catch (Exception e) when (e is IOException or UnauthorizedAccessException) {
                if (Directory.Exists(folder)) Directory.Delete(folder, recursive: true);
            }
        }
        return null;
    }

    /// <summary>What goes on from the file as it is now, or from one that somebody has deleted to make room. All else stays where it lies.</summary>
    public static string? Find(string file) {
        string[] all = Directory.GetFiles(Path.GetDirectoryName(Path.GetFullPath(file))!, Path.GetFileName(file) + Ending + "*");
        if (all.Length == 0) return null;
        string own = Path.GetFileName(LinkOf(file));
        string? found = null;
        foreach (string one in all.OrderBy(File.GetLastWriteTimeUtc)) {
            // Without a state.
            bool isOlder = one.EndsWith(Ending, StringComparison.Ordinal) && File.GetLastWriteTimeUtc(one) > File.GetLastWriteTimeUtc(file);
            if (File.Exists(file) && Path.GetFileName(one) != own && !isOlder)
                Log.Warn($"{one} isn't used: it goes on from another state than {file} has. To have it all the same, end the town, and copy it over that");
            else if (!File.Exists(one))
                Log.Error($"{one} leads to {new FileInfo(one).LinkTarget}, which isn't there: copy that from the machine where the town ended");
            else found = one;
        }
        if (found != null) Log.Warn($"The town goes on from {found}, which was saved when there was no room for {file}");
        return found;
    }

    /// <summary>The file itself has all of it again.</summary>
    public static void Drop(string link) {
        string? target = new FileInfo(link).LinkTarget;
        File.Delete(link);
        if (target == null || !File.Exists(target)) return;
        File.Delete(target);
        Directory.Delete(Path.GetDirectoryName(target)!);
    }

    static string LinkOf(string file) {
        if (!File.Exists(file)) return $"{file}{Ending}-";
        using FileStream text = File.OpenRead(file);
        return $"{file}{Ending}-{Convert.ToHexStringLower(SHA256.HashData(text))[..16]}";
    }
}
