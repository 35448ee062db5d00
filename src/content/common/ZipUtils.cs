using System.Buffers;
using System.Buffers.Binary;
using System.IO.Compression;
using Client.Base;
using Engine;
using Engine.Maths;
using Vexmoor;
using Vexmoor.Base;

namespace ZkAsset;

/// <summary>Unpacks archives into a folder and inflates gzip data.</summary>
public static class ZipUtils {
    const int CopyBuffer = 4096, FileBuffer = 65_536;

    // All forms answer how many entries could not be unpacked. An archive that is broken as a whole throws.

    public static int UnZip(string zipedFile, string? strDirectory, bool overWrite) =>
        UnZip(File.OpenRead(zipedFile), strDirectory, overWrite);

    public static int UnZip(byte[] bytes, string? strDirectory, bool overWrite) =>
        UnZip(new MemoryStream(bytes, writable: false), strDirectory, overWrite);

    public static int UnZip(UnmanagedDataView ptrBytes, string? strDirectory, bool overWrite) =>
        UnZip(new UnmanagedMemoryStreamWrapper(ptrBytes), strDirectory, overWrite);

    /// <summary>Closes the stream at the end. Without a folder the current one is meant.</summary>
    public static int UnZip(Stream stream, string? strDirectory, bool overWrite) {
        using var owned = stream;
        using var archive = new ZipArchive(stream, ZipArchiveMode.Read);
        string root = Path.GetFullPath(string.IsNullOrEmpty(strDirectory) ? "." : strDirectory);
        if (!Path.EndsInDirectorySeparator(root)) root += Path.DirectorySeparatorChar;
        byte[] buffer = new byte[CopyBuffer];
        int failed = 0;
        foreach (var entry in archive.Entries) {
            try {
                Extract(entry, root, overWrite, buffer);
            } catch (Exception e) when (e is IOException or UnauthorizedAccessException or InvalidDataException or NotSupportedException or ArgumentException) {
                Log.Warning($"[Unzip] 解压失败: {entry.FullName} - {e.Message}");
                failed++;
            }
        }
        return failed;
    }

    static void Extract(ZipArchiveEntry entry, string root, bool overWrite, byte[] buffer) {
        string name = entry.FullName.Replace('\\', '/'), target = Path.GetFullPath(name, root);
        if (Path.IsPathRooted(name) || !target.StartsWith(root, StringComparison.Ordinal)) throw new InvalidDataException("the name leaves the folder");
        Directory.CreateDirectory(name.EndsWith('/') ? target : Path.GetDirectoryName(target)!);
        if (name.EndsWith('/') || !overWrite && File.Exists(target)) return;
        // Beside it first: half a file would pass for the whole when existing ones are kept.
        string made = target + ".new";
        bool created = false, isWhole = false;
        try {
            using var source = entry.Open();
            using (var file = new FileStream(made, FileMode.Create, FileAccess.Write, FileShare.Read, FileBuffer)) {
                created = true;
                uint checksum = 0;
                for (int count; (count = source.Read(buffer)) > 0; file.Write(buffer, 0, count)) checksum = Crc32.Append(checksum, buffer.AsSpan(0, count));
                if (checksum != entry.Crc32) throw new InvalidDataException("the data does not match its checksum");
            }
            WholeFile.Replace(made, target);
            isWhole = true;
        } finally { if (created && !isWhole) File.Delete(made); }
    }

    public static bool IsGzipCompressed(byte[]? data) => data is [0x1F, 0x8B, ..];

    /// <summary>The inflated bytes, or none for anything but complete gzip data.</summary>
    public static byte[]? GzipDecompress(byte[] data) {
        byte[] work = ArrayPool<byte>.Shared.Rent((int)Math.Min(data.Length * 10L, Array.MaxLength));
        try {
            using var gzip = new GZipStream(new MemoryStream(data, writable: false), CompressionMode.Decompress);
            int total = 0;
            for (int count; (count = gzip.Read(work, total, work.Length - total)) > 0;) {
                total += count;
                if (total < work.Length) continue;
                byte[] larger = ArrayPool<byte>.Shared.Rent(checked(work.Length * 2));
                work.AsSpan(0, total).CopyTo(larger);
                ArrayPool<byte>.Shared.Return(work);
                work = larger;
            }
            if (!EndsComplete(data, work.AsSpan(0, total))) throw new InvalidDataException("the data ends early");
            return work.AsSpan(0, total).ToArray();
        } catch (Exception e) when (e is InvalidDataException or IOException or OverflowException or OutOfMemoryException) {
            GS_Debug.LogError("DecompressBytes failed: {0}", e.Message);
            return null;
        } finally { ArrayPool<byte>.Shared.Return(work); }
    }

    // The inflater takes cut data for the whole. The last member ends with the checksum and length of what it holds.
    static bool EndsComplete(ReadOnlySpan<byte> data, ReadOnlySpan<byte> inflated) {
        if (data.Length < 18) return false;             // shortest header, empty data, trailer
        uint checksum = BinaryPrimitives.ReadUInt32LittleEndian(data[^8..]), length = BinaryPrimitives.ReadUInt32LittleEndian(data[^4..]);
        return length <= inflated.Length && Crc32.Append(0, inflated[^(int)length..]) == checksum;
    }
}
