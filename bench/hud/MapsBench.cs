/*
 * Times a small map with 2,000 objects, after ten frames to let it settle, and counts what a frame
 * allocates.
 */
using Client.Hud;
using Engine;

namespace Bench.Hud;

/// <summary>What maps with very much on them cost.</summary>
public static class MapsBench {
    const int Count = 2000;

    [Bench("hud/maps", "a small map with 2,000 objects, drawn anew in every second frame")]
    public static void Run(BenchReport report) {
        App.Start(new AppOptions { Mode = AppMode.OffScreen, Width = 1280, Height = 720 });
        try {
            using var stage = new MapStage();
            // Spreads them over 50 columns and 40 rows 0.2 apart, from (-5, -4) to (4.8, 3.8),
            // while the first argument goes round from 1 to 9.
            for (int i = 0; i < Count; i++) stage.Pool.AddObj(1 + i % 9, 0, i % 50 * 0.2f - 5, i / 50 * 0.2f - 4, "icon");
            for (int i = 0; i < 10; i++) stage.Frame();
            report.Line($"{stage.Icons.Length} icons are seen");
            report.Time("all of them", stage.Frame);
            report.Allocated("a frame of them", stage.Frame);
        } finally { App.Stop(); }
    }
}
