using System.Buffers.Binary;
using System.Security.Cryptography;

namespace Client.Content;

/// <summary>The checksum that records of the delivery network carry: an MD5 digest as two numbers. Any thread.</summary>
public static class ChecksumUtils {
    const int BufferSize = 1_049_600;

    [ThreadStatic] static byte[]? t_checksumBuffer;

    public static void CalculateChecksum(byte[] data, int start, int count, out ulong checksum1, out ulong checksum2) =>
        CalculateChecksum(data.AsSpan(start, count), out checksum1, out checksum2);

    static void CalculateChecksum(ReadOnlySpan<byte> data, out ulong checksum1, out ulong checksum2) {
        Span<byte> digest = stackalloc byte[MD5.HashSizeInBytes];
        MD5.HashData(data, digest);
        Split(digest, out checksum1, out checksum2);
    }

    /// <summary>Out of 32 hexadecimal digits; both 0 for an empty text, which is no checksum. Throws for anything else.</summary>
    public static (ulong Checksum1, ulong Checksum2) Parse(string md5) {
        if (md5.Length == 0) return (0, 0);
        if (md5.Length != 2 * MD5.HashSizeInBytes) throw new FormatException($"\"{md5}\" is no MD5");
        Split(Convert.FromHexString(md5), out ulong checksum1, out ulong checksum2);
        return (checksum1, checksum2);
    }

    /// <summary>False for a file that isn't there or can't be read.</summary>
    public static bool CalculateChecksumFromFile(string filePath, out ulong checksum1, out ulong checksum2) {
        checksum1 = checksum2 = 0;
        var file = new FileInfo(filePath);
        return file.Exists && CalculateChecksumFromFile(filePath, file.Length, out checksum1, out checksum2);
    }

    /// <summary>The same for a file that was found to have this length; false when it has another one now.</summary>
    internal static bool CalculateChecksumFromFile(string filePath, long length, out ulong checksum1, out ulong checksum2) {
        checksum1 = checksum2 = 0;
        try {
            using var file = File.OpenHandle(filePath, share: FileShare.ReadWrite | FileShare.Delete);
            byte[] buffer = t_checksumBuffer ??= new byte[BufferSize];
            if (length <= BufferSize) {
                int done = 0;
                for (int count; done < length && (count = RandomAccess.Read(file, buffer.AsSpan(done, (int)length - done), done)) > 0;) done += count;
                if (done != length) return false;
                CalculateChecksum(buffer.AsSpan(0, done), out checksum1, out checksum2);
                return true;
            }
            using var md5 = IncrementalHash.CreateHash(HashAlgorithmName.MD5);
            long position = 0;
            for (int count; (count = RandomAccess.Read(file, buffer, position)) > 0; position += count) md5.AppendData(buffer, 0, count);
            if (position != length) return false;
            Finish(md5, out checksum1, out checksum2);
            return true;
        } catch (Exception e) when (e is IOException or UnauthorizedAccessException or CryptographicException) {
            AssetLogger.ReleaseLogError($"[ChecksumUtils] Calculate checksum failed for {filePath}: {e}");
            return false;
        }
    }

    /// <summary>The checksum of everything that the hash was given; it begins anew.</summary>
    internal static void Finish(IncrementalHash md5, out ulong checksum1, out ulong checksum2) {
        Span<byte> digest = stackalloc byte[MD5.HashSizeInBytes];
        md5.GetHashAndReset(digest);
        Split(digest, out checksum1, out checksum2);
    }

    static void Split(ReadOnlySpan<byte> digest, out ulong checksum1, out ulong checksum2) =>
        (checksum1, checksum2) = (BinaryPrimitives.ReadUInt64BigEndian(digest), BinaryPrimitives.ReadUInt64BigEndian(digest[8..]));
}
