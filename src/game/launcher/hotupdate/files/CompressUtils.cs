/*
 * Unpacks gzip data into an array of the announced length, and answers null with a log entry when
 * the data is broken or has another length.
 */
using System.IO.Compression;

namespace Vexmoor.Tidecore;

public static class CompressUtils {
    /// <summary>None unless it unpacks to exactly that length; no more than that is ever unpacked.</summary>
    public static byte[]? Decompress(byte[]? compressedData, long originalSize) {
        if (compressedData is not { Length: > 0 }) return null;
        try {
            using var gzip = new GZipStream(new MemoryStream(compressedData, writable: false), CompressionMode.Decompress);
            // A negative or far too large size throws here, which the catch turns into null.
            byte[] bytes = new byte[originalSize];
            int actual = gzip.ReadAtLeast(bytes, bytes.Length, throwOnEndOfStream: false);
            // Reading one byte more proves the end: 101 bytes would fill an array of 100 and still
            // leave one.
            if (actual == bytes.Length && gzip.ReadByte() < 0) return bytes;
            TidecoreLogger.LogError($"[CompressUtils] Decompress size mismatch: expected {originalSize}, got {(actual < bytes.Length ? actual : "more")}");
        } catch (Exception e) when (e is InvalidDataException or OverflowException or OutOfMemoryException) {
            TidecoreLogger.LogError("[CompressUtils] Decompress failed: " + e.Message);
        }
        return null;
    }
}
