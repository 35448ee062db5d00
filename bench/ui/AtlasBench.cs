/*
 * Compares two ways to put a 64 x 64 icon into an atlas: Texture2DAtlas.Draw, and a copy of the
 * rows into a sheet in memory that is then uploaded whole. Both step through the same icons by the
 * shared next, and the second takes its cells from the packed atlas. At the end, packing the full
 * set is timed against Texture2D.Pack.
 */
using Client.UI;
using Engine;
using Engine.Graphics;

namespace Bench;

/// <summary>Pictures that come into an atlas while the game runs.</summary>
public static class AtlasBench {
    const int IconCount = 400, Side = 64;

    [Bench("ui/atlas", "an icon of 64 x 64 into an atlas of 2048 x 2048, as a copy on the graphics card and by way of the memory", NeedsPictures = true)]
    public static void Add(BenchReport report) {
        App.Start(new AppOptions { Mode = AppMode.OffScreen, Width = 320, Height = 200 });
        try {
            var icons = new Texture2D[IconCount];
            for (int i = 0; i < IconCount; i++) {
                icons[i] = new(Side, Side) { Name = $"icon {i}" };
                // The cast wraps: icon 256 is filled with 0 again, like icon 0.
                icons[i].Pixels.Span.Fill((byte)i);
                icons[i].Upload();
            }
            var atlas = new Texture2DAtlas("Icons", BOX_PACKER_TYPE.GreedyRow, TextureFormat.Rgba8, 100) { minSize = ATLAS_SIZE.SIZE_2048, padding = 2 };
            atlas.Pack(icons);
            App.RunFrames(2);
            int next = 0;
            // Arguments are worked out from left to right, so icons[next] already sees the new
            // index.
            double copied = report.Time(() => atlas.Draw(next = (next + 1) % IconCount, icons[next]));

            // The usual way: the atlas lies in memory too, gets the pixels there, and is sent as a whole.
            var sheet = new Texture2D(2048, 2048);
            sheet.Upload();
            double sent = report.Time(() => {
                var (icon, cell) = (icons[next = (next + 1) % IconCount], atlas.GetCell(next)!.Value);
                Span<byte> from = icon.Pixels.Span, to = sheet.Pixels.Span;
                // Row by row, at 4 bytes a pixel, because the rows of a cell don't lie together in
                // the sheet. For a cell at (66, 0), row 1 starts at (2048 + 66) * 4 = 8456.
                for (int y = 0; y < Side; y++) from.Slice(y * Side * 4, Side * 4).CopyTo(to[(((cell.Y + y) * sheet.Width + cell.X) * 4)..]);
                sheet.Upload();
            });
            report.Line($"a copy on the card: {BenchReport.Text(copied)}; through the memory: {BenchReport.Text(sent)}, {sent / copied:0} times that. "
                + $"The atlas has {(atlas.atlasT!.IsReadable ? "a copy" : "no copy")} in memory");

            var packed = report.Time(() => atlas.Pack(icons));
            report.Line($"all {IconCount} anew: {BenchReport.Text(packed)}; by Texture2D.Pack: {BenchReport.Text(report.Time(() => sheet.Pack(icons, 2)))}");
        } finally { App.Stop(); }
    }
}
