/*
 * Measures text in four situations: new characters that enter a font while frames run, one glyph
 * drawn as a distance field, a long page laid out again, and a label in a running canvas. New,
 * Known and Label each start the App and stop it in a finally block, since it is static and shared
 * by them; Glyph works on the font source without it. Frames supplies New with sorted frame times.
 */
using System.Diagnostics;
using Engine;
using Engine.Assets;
using Engine.Scenes;
using Engine.UI;

namespace Bench;

/// <summary>What a text costs when it is new, and when its characters are known.</summary>
public static class TextBench {
    const string Page = "灯笼湾是绿色海岸上的一座港口小镇，日落前一小时，白墙与瓦顶都染上了暖光。The pier smells of salt and tar; <color=#FFB45A>lanterns</color> sway before the tea house. ";

    [Bench("text/new", "100 new Chinese characters: drawn on workers and whole in the first picture")]
    public static void New(BenchReport report) {
        App.Start(new AppOptions { Mode = AppMode.OffScreen });
        try {
            var font = Asset.BuiltIn<Font>("Fonts/Default")!;
            // Keeps counting through the rounds, so a character used in one round is not offered
            // again in the next.
            int next = 0x4E00;
            var rounds = new List<(double Usual, double Before, double After)>();
            for (int round = 0; round < 7; round++) {
                var before = Frames(60);
                var characters = new List<char>();
                for (; characters.Count < 100; next++) if (font.Find(next) == null) characters.Add((char)next);
                font.Add(string.Concat(characters));
                // Frames returns 60 sorted times, so index 30 is the usual frame and the last
                // entry the longest. The second call comes straight after font.Add, to catch the
                // frames that feel the new characters.
                rounds.Add((before[30], before[^1], Frames(60)[^1]));
            }
            // Sorting by ratio and taking index 3 of 7 gives the median round, and the three
            // printed numbers come from that same round.
            var middle = rounds.OrderBy(static r => r.After / r.Usual).ElementAt(3);
            report.Line($"usual frames take {middle.Usual:0.00} ms, the longest of 60 {middle.Before:0.00}; with new characters the longest takes "
                + $"{middle.After:0.00} ms, {middle.After / middle.Usual:0.0} times the usual (middle of 7 rounds)");
        } finally { App.Stop(); }
    }

    [Bench("text/glyph", "one Chinese character as a distance field, on one core")]
    public static void Glyph(BenchReport report) {
        var source = FontSource.ReadBuiltIn("fonts/default.ttf");
        var glyph = new Glyph { Index = source.IndexOf('湾') };
        source.Measure(glyph, 40);
        // Measure has to come first, because Area is read here. The 10 extra pixels are twice the
        // 5 passed to Draw: an area of 30 x 32 needs 40 x 42 = 1,680 bytes.
        var field = new byte[(glyph.Area.Width + 10) * (glyph.Area.Height + 10)];
        report.Line($"{glyph.Area.Width} x {glyph.Area.Height} pixels: {BenchReport.Text(report.Time(() => GlyphField.Draw(source, glyph, 40, 5, field)))}");
    }

    [Bench("text/page", "a page of 5,000 known characters in Latin and Chinese")]
    public static void Known(BenchReport report) {
        App.Start(new AppOptions { Mode = AppMode.Headless });
        try {
            var font = Asset.BuiltIn<Font>("Fonts/Default")!;
            var layout = new TextLayout();
            // One copy more than the whole quotient makes sure that there are 5,000 characters to
            // cut. The other text lacks the first character, so Lay hands over a different text
            // than in the call before.
            string text = string.Concat(Enumerable.Repeat(Page, 5000 / Page.Length + 1))[..5000], other = text[1..];
            bool isOther = false;
            void Lay() => layout.Set((isOther = !isOther) ? other : text, font, 20, FontStyle.Normal, true, 900);
            report.Line($"laid out anew in {BenchReport.Text(report.Time(Lay))}");
            report.Allocated("laid out anew", Lay);
            float width = 0;
            // The text stays while the width runs 601, 602 and on to 699, then 600, so two calls
            // in a row differ in width alone.
            var broken = report.Time(() => layout.Set(text, font, 20, FontStyle.Normal, true, 600 + (width = (width + 1) % 100)));
            report.Line($"broken into lines for another width in {BenchReport.Text(broken)}");
        } finally { App.Stop(); }
    }

    [Bench("text/label", "a label whose text changes in every frame, beside one that stays")]
    public static void Label(BenchReport report) {
        App.Start(new AppOptions { Mode = AppMode.OffScreen });
        try {
            var canvas = new SceneObject("canvas").Add<Canvas>();
            var label = new SceneObject("label", canvas.Transform).Add<Label>();
            string[] texts = ["Health 100 生命", "Health <color=red>99</color> 生命"];
            int frame = 0;
            // The lowest bit of frame switches between the two texts, so each call sets one that
            // differs from the last, and the frame that shows it is part of the time.
            void Change() { label.Text = texts[frame++ & 1]; App.RunFrames(1); }
            report.Time("a frame in which it stays", static () => App.RunFrames(1));
            report.Time("a frame in which it changes", Change);
            report.Allocated("stays", static () => App.RunFrames(1));
            report.Allocated("changes", Change);
        } finally { App.Stop(); }
    }

    // In milliseconds, the longest last.
    static double[] Frames(int count) {
        var all = new List<double>();
        long last = Stopwatch.GetTimestamp();
        App.RunUntil(() => {
            long now = Stopwatch.GetTimestamp();
            all.Add(Stopwatch.GetElapsedTime(last, now).TotalMilliseconds);
            last = now;
            // Stops at count + 1 spans, 61 for a count of 60. The first is dropped below, because
            // it begins at the call of Frames and not at a frame.
            return all.Count > count;
        });
        return [.. all.Skip(1).Order()];
    }
}
