using System.IO.Compression;

namespace Zk;

/// <summary>Files that the platform's services handle.</summary>
public sealed class FileTools {
    /// <summary>0 when there is no such file.</summary>
    public static long GetFileSize(string path) => File.Exists(path) ? new FileInfo(path).Length : 0;

    /// <summary>False when an entry exists already, would land outside of the folder, or can't be read.</summary>
    public static bool UnzipFile(string sourceFile, string destination) => Unzip(sourceFile, destination, "Unzip file failed");

    /// <summary>The same on a worker.</summary>
    public static Task<bool> UnzipFileAsync(string sourceFile, string destination) => Task.Run(() => Unzip(sourceFile, destination, ""));

    /// <summary>The path of a file below a folder; none when its name leads out of it.</summary>
    public static string? PathInside(string folder, string name) {
        string root = Path.GetFullPath(folder) + Path.DirectorySeparatorChar, path = Path.GetFullPath(name.Replace('\\', '/'), root);
        return path.StartsWith(root, StringComparison.Ordinal) && path.Length > root.Length ? path : null;
    }

    static bool Unzip(string sourceFile, string destination, string failure) {
        try {
            Directory.CreateDirectory(destination);
            ZipFile.ExtractToDirectory(sourceFile, destination);
            return true;
        } catch (Exception e) {
            Log.E(failure + e.Message);
            return false;
        }
    }
}
