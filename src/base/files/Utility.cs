using System.Security.Cryptography;

namespace Vexmoor;

public static class Utility {
    /// <summary>Inserts or replaces; true when the key is new.</summary>
    public static bool TryAdd<TKey, TValue>(Dictionary<TKey, TValue> map, TKey key, TValue val) where TKey : notnull {
        int before = map.Count;
        map[key] = val;
        return map.Count > before;
    }

    /// <summary>The MD5 of a file as 32 lower-case hexadecimal digits.</summary>
    public static string CalculateMD5(string filePath) {
        using var stream = File.OpenRead(filePath);
        return Convert.ToHexStringLower(MD5.HashData(stream));
    }

    public static string GetFileMD5_16Bits(string path) => CalculateMD5(path);
}
