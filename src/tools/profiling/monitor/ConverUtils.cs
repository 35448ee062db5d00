/*
 * Writes a byte count in the largest unit that fits, and turns text into UTF-8 bytes.
 */
using System.Globalization;
using System.Text;

namespace Client.Tools;

/// <summary>Numbers and texts in other forms.</summary>
public static class ConverUtils {
    public const int GB = 1073741824, MB = 1048576, KB = 1024;

    /// <summary>1536 gives "1.5KB".</summary>
    public static string ByteConversionGBMBKB(long KSize) =>
        KSize >= GB ? Scaled(KSize, GB, "GB") : KSize >= MB ? Scaled(KSize, MB, "MB") : KSize >= KB ? Scaled(KSize, KB, "KB") : $"{KSize}Byte";

    /// <summary>
    /// The cast keeps the fraction: 1572864 / 1048576 gives "1.5MB".
    /// </summary>
    static string Scaled(long size, int unit, string name) => MathF.Round((float)size / unit, 2).ToString(CultureInfo.InvariantCulture) + name;

    /// <summary>
    /// Empty text gives null, not an empty array, so callers must check.
    /// </summary>
    public static byte[]? StrConvertBytes(string? str) => string.IsNullOrEmpty(str) ? null : Encoding.UTF8.GetBytes(str);
}
