/*
 * Turns the record of patched files into bytes and back, and compares a record with the names it
 * should hold. Encode and TryParse share one layout: a 4-byte little-endian count, then for each
 * name a 2-byte little-endian length and that many ASCII bytes. RegistryRecovery parses the temp
 * file before it moves it into place; RegistryRetirement parses the record as its baseline, and
 * after a save calls ConfirmExact on what it reads back.
 */
using System.Buffers.Binary;
using System.Text;

namespace Tq5.Security;

/// <summary>The file form of the record of patched files: how many there are, then each name behind its length.</summary>
public static class PatchRegistryFile {
    /// <summary>No names when anything in it is wrong.</summary>
    public static bool TryParse(byte[]? bytes, out List<string> names, out string error) {
        names = [];
        error = FindNames(bytes, names);
        // Drops the names read before the error, so that a caller can't take half a record for a
        // whole one.
        if (error.Length > 0) names = [];
        return error.Length == 0;
    }

    static string FindNames(byte[]? bytes, List<string> names) {
        if (bytes == null) return "missing";
        if (bytes.Length < 4) return "shorter than the 4-byte count";
        uint count = BinaryPrimitives.ReadUInt32LittleEndian(bytes);
        var seen = new HashSet<string>(StringComparer.Ordinal);
        int at = 4;
        for (uint i = 0; i < count; i++) {
            // The count is only a claim and nothing is allocated from it: one that is too large
            // ends here at the first entry without bytes.
            if (bytes.Length - at < 2) return $"truncated length at entry {i}";
            int length = BinaryPrimitives.ReadUInt16LittleEndian(bytes.AsSpan(at));
            at += 2;
            if (length == 0) return $"empty name at entry {i}";
            if (bytes.Length - at < length) return $"truncated name at entry {i}";
            var name = bytes.AsSpan(at, length);
            if (name.ContainsAnyInRange((byte)0x80, (byte)0xff)) return $"non-ASCII byte at entry {i}";
            names.Add(Encoding.ASCII.GetString(name));
            if (!seen.Add(names[^1])) return $"duplicate entry {i}";
            at += length;
        }
        // 01 00 00 00, 01 00, 61 is one name, "a", and leaves at at 7, the length of the file; an
        // eighth byte would be an error.
        return at < bytes.Length ? $"trailing bytes after {count} entries" : "";
    }

    /// <summary>The file has exactly these names, in any order.</summary>
    public static bool ConfirmExact(byte[]? fileBytes, IReadOnlySet<string> expected, out string reason) {
        if (!TryParse(fileBytes, out var names, out string error)) {
            reason = "registry file " + error;
            return false;
        }
        var found = names.ToHashSet(StringComparer.Ordinal);
        var lost = expected.Where(name => !found.Contains(name)).Order(StringComparer.Ordinal).ToList();
        var unexpected = names.Where(name => !expected.Contains(name)).Order(StringComparer.Ordinal).ToList();
        bool isExact = lost.Count == 0 && unexpected.Count == 0;
        reason = isExact ? $"{names.Count} entries equal the expected set"
            : $"registry differs from expected: lost {lost.Count} [{string.Join(',', lost.Take(3))}], "
                + $"unexpected {unexpected.Count} [{string.Join(',', unexpected.Take(3))}]";
        return isExact;
    }

    public static byte[] Encode(IReadOnlyCollection<string> names) {
        var file = new MemoryStream();
        using var writer = new BinaryWriter(file);
        writer.Write(names.Count);
        foreach (string name in names) {
            if (string.IsNullOrEmpty(name)) throw new ArgumentException("empty name");
            if (name.Length > ushort.MaxValue) throw new ArgumentException("name too long");
            // In ASCII a character is one byte, so name.Length is also the byte count that the
            // parser needs.
            if (!Ascii.IsValid(name)) throw new ArgumentException("non-ASCII name");
            writer.Write((ushort)name.Length);
            writer.Write(Encoding.ASCII.GetBytes(name));
        }
        return file.ToArray();
    }
}
