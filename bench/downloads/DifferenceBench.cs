/*
 * Writes 100,000 small files with their records, spoils some, and times how fast the spoiled ones
 * are found. CalculateNeedDownloadMetas is set against a parallel loop that reads and hashes each
 * file whole. Building the files, names and paths comes first and isn't timed.
 */
using System.Buffers.Binary;
using System.Security.Cryptography;
using Client.Content;
using Engine;

namespace Bench;

public static class DifferenceBench {
    const int Files = 100_000, Size = 2000;

    [Bench("downloads/difference", "which of 100,000 files of 2 KB are missing or wrong, beside reading and hashing them with as many threads")]
    public static void Difference(BenchReport report) {
        string folder = Directory.CreateTempSubdirectory("difference").FullName;
        App.Start(new AppOptions { Mode = AppMode.Headless, PersistentFolder = folder + "/user", ShippedFolder = folder });
        try {
            RuntimeConst.SetFolders(folder + "/VFS", folder + "/patch");
            var all = new PatchMetaContainer("bench");
            byte[] data = new byte[Size];
            for (int i = 0; i < Files; i++) {
                // The number in the first four bytes gives each file its own content and checksum.
                BitConverter.TryWriteBytes(data, i);
                ChecksumUtils.CalculateChecksum(data, 0, Size, out ulong checksum1, out ulong checksum2);
                var record = new PatchMeta { FileName = $"{i % 256:x2}/{i}", FileSize = Size, Checksum1 = checksum1, Checksum2 = checksum2 };
                all.AddData(record);
                string path = RuntimeUtils.CombinationFullPatchPath(record.FileName);
                // The folder is i % 256 in hex, so the first 256 files name all of them, from "00"
                // to "ff".
                if (i < 256) Directory.CreateDirectory(Path.GetDirectoryName(path)!);
                // Comes after the checksum, so the record keeps the right one. Files 0, 1000 up to
                // 99,000 are spoiled, 100 in all, and their size stays right, so comparing sizes
                // wouldn't find them. The byte is reset below, before the next checksum.
                if (i % 1000 == 0) data[^1]++;          // a wrong one
                File.WriteAllBytes(path, data);
                data[^1] = 0;
            }
            int[] names = [.. all.PatchMetas.Keys];
            var records = all.PatchMetas.Values.Select(static meta => (Path: RuntimeUtils.CombinationFullPatchPath(meta.FileName), meta.Checksum1)).ToArray();
            var ours = () => PatchMetaCalculateUtils.CalculateNeedDownloadMetas(names, all, out _, true, false).Count;
            report.Compare("wrong files", ours, "reading and hashing", () => {
                int wrong = 0;
                Parallel.ForEach(records, new ParallelOptions { MaxDegreeOfParallelism = PatchMetaCalculateUtils.MaxThreadCount }, file => {
                    // Checksum1 is compared with the first eight bytes of the MD5, read big
                    // endian. Many threads count here, hence Interlocked.
                    if (BinaryPrimitives.ReadUInt64BigEndian(MD5.HashData(File.ReadAllBytes(file.Path))) != file.Checksum1) Interlocked.Increment(ref wrong);
                });
                return wrong;
            });
        } finally {
            App.Stop();
            Directory.Delete(folder, true);
        }
    }
}
