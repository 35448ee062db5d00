/*
 * Measures what an installed patch adds to the start of the game. Everything lies in a temporary
 * folder: the check is first timed without a patch, then Fill writes a signed one, then a single
 * check runs with nothing proven yet, and last the repeated checks that can build on it. The order
 * matters, because each figure depends on what the steps before it left on the disk.
 */
using System.Diagnostics;
using System.Globalization;
using System.Security.Cryptography;
using System.Text;
using Builder;
using Client.Content;
using Engine;
using Tq5.Security;
using Vexmoor.Runtime.NewRuntimeSystem;

namespace Bench;

public static class PatchStartBench {
    const int Bundles = 2000, Scripts = 50, BundleBytes = 1 << 20, ScriptBytes = 20_000;

    sealed class FirstVersion : GameVersion {
        public override void LoadVersion() => LocalEngineVersion = LocalGameVersion = 1;
    }

    [Bench("resource/patch-start", "the start with a patch of 2 GB in 2,000 bundles and 50 scripts, which an earlier start has proven")]
    public static void Start(BenchReport report) {
        string root = Directory.CreateTempSubdirectory("bench").FullName, patch = root + "/patch";
        App.Start(new AppOptions {
            Mode = AppMode.Headless, PersistentFolder = root + "/user", ShippedFolder = Directory.CreateDirectory(root + "/shipped").FullName,
        });
        try {
            var keys = new PatchKeys();
            // The signature that Fill makes with the same keys is checked against this half, so it
            // has to lie in the shipped folder before the first check of the patch.
            keys.WritePublicHalf(root + "/shipped");
            GameVersionProxy.SetImplementHandler(new FirstVersion());
            RuntimeConst.SetFolders(root + "/shipped/VFS", patch);
            // The patch folder does not exist yet, which makes this the figure to compare with.
            double without = report.Time(Check);
            Fill(patch, keys);
            // A stopwatch around one call, because repeated runs would mix the one start that
            // hashes everything with later ones.
            var first = Stopwatch.StartNew();
            Check();
            report.Line($"first start, everything hashed: {BenchReport.Text(first.Elapsed.TotalSeconds)}, {PatchManifestRuntime.LastOutcome}");
            double with = report.Time(Check);
            report.Line($"later starts: {BenchReport.Text(with)}, without a patch {BenchReport.Text(without)}");
        } finally {
            App.Stop();
            Directory.Delete(root, true);
        }
    }

    static void Check() => PatchedCache.Instance.LoadPatched(true);

    // The files have holes instead of bytes, so that they take no room on the disk.
    static void Fill(string patch, PatchKeys keys) {
        // Bundles are spread over 256 folders by their low byte: number 300 becomes
        // 2c/0000012c.bundle. In ordinal order the scripts come between the folders 9f and a0,
        // since a capital L sorts after digits and before small letters.
        var files = Enumerable.Range(0, Bundles)
            .Select(static i => (Path: string.Create(CultureInfo.InvariantCulture, $"{i & 255:x2}/{i:x8}.bundle"), Size: BundleBytes))
            .Concat(Enumerable.Range(0, Scripts)
                .Select(static i => (Path: string.Create(CultureInfo.InvariantCulture, $"LuaOverride/script{i}.lua"), Size: ScriptBytes)))
            .OrderBy(static file => file.Path, StringComparer.Ordinal).ToList();
        foreach (var (path, size) in files) {
            Directory.CreateDirectory(Path.GetDirectoryName($"{patch}/{path}")!);
            using var file = File.Create($"{patch}/{path}");
            file.SetLength(size);
        }
        // Files of one size have equal content, so two digests serve for all 2,050. They are taken
        // over zeros, which is what the holes read as.
        var digests = new[] { BundleBytes, ScriptBytes }
            .ToDictionary(static size => size, static size => Convert.ToHexStringLower(SHA256.HashData(new byte[size])));
        var members = files.Select(file => $$"""{"path":"{{file.Path}}","size":{{file.Size}},"sha256":"{{digests[file.Size]}}"}""");
        byte[] list = Encoding.ASCII.GetBytes(
            $$"""{"schema":"{{PatchManifest.SchemaV1}}","version":"1.1.1","patch":1,"members":[{{string.Join(',', members)}}]}""");
        File.WriteAllBytes($"{patch}/{PatchPathRules.ManifestFileName}", list);
        // The signature covers exactly the bytes written above; encoding the list a second time in
        // another way would break it.
        File.WriteAllBytes($"{patch}/{PatchPathRules.SignatureFileName}", keys.Sign(list));
        File.WriteAllBytes($"{patch}/{PatchedCache.FileName}", PatchRegistryFile.Encode([.. files.Select(static file => file.Path)]));
        File.WriteAllText($"{patch}/Version.txt", "1.1.1");
    }
}
