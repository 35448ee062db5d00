namespace Vexmoor;

public static class FileUtils {
    public static bool IsDirectoryExist(string directory) => Directory.Exists(directory);

    /// <summary>Creates a folder with its parents. Another program may hold it for a moment, so it is tried three times.</summary>
    public static bool CreateDirectory(string directory) {
        if (Directory.Exists(directory)) return true;
        for (int attempt = 0; attempt < 3; attempt++) {
            try {
                Directory.CreateDirectory(directory);
                return true;
            } catch (Exception) { /* the answer tells */ }
        }
        return false;
    }
}
