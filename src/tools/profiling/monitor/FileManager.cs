/*
 * Creates folders and moves records, bytes and text between memory and disk. Records write and
 * read themselves through IBinarySerializable, while this class opens and closes the stream. Text
 * goes through WriteToFile to WriteBytesToFile, so both share one check of the path.
 */
using System.Text;
using Engine;

namespace Client.Tools;

/// <summary>Writes and reads the files of a test. Without a path nothing happens, and the answer is false; what the disk refuses is thrown.</summary>
public static class FileManager {
    /// <summary>
    /// Without a byte order mark, unlike the files of CSVHelper.
    /// </summary>
    static readonly UTF8Encoding utf8 = new(false);

    /// <summary>An empty folder. What was in it is deleted, except where the player's own files lie.</summary>
    public static bool CreateDir(string? dirPath) {
        if (string.IsNullOrEmpty(dirPath)) return false;
        if (Directory.Exists(dirPath)) {
            // Full paths without a trailing separator make relative and absolute spellings
            // comparable.
            string folder = Path.TrimEndingDirectorySeparator(Path.GetFullPath(dirPath));
            string own = Path.TrimEndingDirectorySeparator(Path.GetFullPath(Folders.Persistent));
            // Refuses the player's folder itself and any folder above it. The added separator
            // keeps /data/app from matching /data/application; trimming first keeps a root from
            // getting two.
            if (own == folder || own.StartsWith(folder.TrimEnd(Path.DirectorySeparatorChar) + Path.DirectorySeparatorChar, StringComparison.Ordinal))
                throw new InvalidOperationException($"{dirPath} has the player's files in it and isn't emptied");
            Directory.Delete(dirPath, true);
        }
        Directory.CreateDirectory(dirPath);
        return true;
    }

    public static bool WriteBinaryDataToFile(string? filePath, IBinarySerializable data) {
        if (string.IsNullOrEmpty(filePath)) return false;
        // File.Create empties an existing file, and using closes it even when Serialize throws.
        using var writer = new BinaryWriter(File.Create(filePath));
        data.Serialize(writer);
        return true;
    }

    /// <summary>
    /// With ref and the generic T, a struct is filled in the caller's own variable and not in a
    /// boxed copy.
    /// </summary>
    public static bool ReadBinaryDataFromFile<T>(string? filePath, ref T data) where T : IBinarySerializable {
        if (string.IsNullOrEmpty(filePath)) return false;
        using var reader = new BinaryReader(File.OpenRead(filePath));
        data.DeSerialize(reader);
        return true;
    }

    public static bool WriteBytesToFile(string? filePath, byte[] data) {
        if (string.IsNullOrEmpty(filePath)) return false;
        File.WriteAllBytes(filePath, data);
        return true;
    }

    public static bool WriteToFile(string? filePath, string context) => WriteToFile(filePath, context, utf8);
    public static bool WriteToFile(string? filePath, string context, Encoding encoding) => WriteBytesToFile(filePath, encoding.GetBytes(context));

    /// <summary>All lines, each with an end.</summary>
    public static string ReadAllByLine(string path) => string.Concat(File.ReadLines(path).Select(static line => line + "\n"));

    public static void ReplaceContent(string path, string normalStr, string newStr) => ReplaceContent(path, newStr, [normalStr]);

    public static void ReplaceContent(string path, string newStr, List<string> normalStrs) {
        // The replacements run one after another, each on the result of the last: replacing "a"
        // and then "b" by "xb" turns "a" into "xxb". A missing file is passed over silently.
        if (File.Exists(path)) File.WriteAllText(path, normalStrs.Aggregate(File.ReadAllText(path), (text, old) => text.Replace(old, newStr)), utf8);
    }
}
