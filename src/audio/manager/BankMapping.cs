/*
 * Loads a JSON list of files, nested by platform, language and name, into dictionaries of the same
 * shape. Read lets its exceptions through, and IsFault tells which of them mean an unreadable or
 * malformed list. DigestOf computes the MD5 of a file as lower-case hex.
 */
using System.Security.Cryptography;
using System.Text.Json;

namespace Client.Audio;

/// <summary>All bank and media files: by platform, by language, by name, each with its digest.</summary>
sealed class BankMapping {
    public readonly Dictionary<string, Dictionary<string, Dictionary<string, string>>> Platforms = [];

    /// <summary>Throws what <see cref="IsFault"/> knows.</summary>
    public static BankMapping Read(string path) {
        var mapping = new BankMapping();
        using var file = JsonDocument.Parse(File.ReadAllText(path));
        // A level that is no JSON object throws InvalidOperationException. A platform named twice
        // keeps its last entry, but a repeated language or name makes ToDictionary throw
        // ArgumentException.
        foreach (var platform in file.RootElement.EnumerateObject())
            mapping.Platforms[platform.Name] = platform.Value.EnumerateObject().ToDictionary(static language => language.Name,
                static language => language.Value.EnumerateObject().ToDictionary(static entry => entry.Name, static entry => entry.Value.GetString() ?? ""));
        return mapping;
    }

    public static bool IsFault(Exception e) =>
        e is IOException or UnauthorizedAccessException or JsonException or InvalidOperationException or ArgumentException;

    public static string DigestOf(string path) {
        using var file = File.OpenRead(path);
        return Convert.ToHexStringLower(MD5.HashData(file));
    }
}
