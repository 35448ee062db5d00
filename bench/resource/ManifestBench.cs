/*
 * Measures how long reading one serialized manifest slot of 50,000 names takes, and sets that
 * against a plain loop over the same bytes. The slot is built and serialized once, outside the
 * timing, then pinned and read in place through its address, so no disk access enters either
 * figure.
 */
using System.Globalization;
using Engine;
using Vexmoor.ZkAsset;

namespace Bench;

public static class ManifestBench {
    const int Names = 50_000, Bundles = 5000;

    [Bench("resource/older-manifest", "the index of a slot with 50,000 names is read, beside touching every byte of it")]
    public static unsafe void Index(BenchReport report) {
        App.Start(new AppOptions { Mode = AppMode.Headless });
        try {
            // Each record has its bundle's name and 50,000 / 5,000 - 1 = 9 file names, so 5,000
            // records come to 50,000 names.
            FileMeta[] records = [.. Enumerable.Range(0, Bundles).Select(static i => new FileMeta {
                name = string.Create(CultureInfo.InvariantCulture, $"artres_bundle_town_{i:x5}"), md5 = new('a', 32),
                fileNames = [.. Enumerable.Range(0, Names / Bundles - 1)
                    .Select(k => string.Create(CultureInfo.InvariantCulture, $"artres/bundle/town/houses/{i:x5}/part{k}.prefab"))]
            })];
            byte[] index = AssetManifestTools.SerializeSlot(new("common", records, [], [], AssetManifestSlot.NumberNames(records)), 1).Index;
            long sum = 0;
            fixed (byte* start = index) {
                // A lambda may not capture a fixed pointer, so a plain number is captured instead.
                // It is valid only inside this block, while the array is pinned.
                nint address = (nint)start;
                double read = report.Time("reading", () => AssetManifestTools.SerializeFromBinaryBytes("common", new(address, index.Length)));
                double touched = report.Time("touching", () => {
                    foreach (byte b in index) sum += b;
                });
                report.Line($"{index.Length >> 10} KiB; so it takes {read / touched:0.00} times as long");
            }
        } finally { App.Stop(); }
    }
}
