using System.Buffers;
using Engine.Graphics;

namespace Engine.UI;

/// <summary>Draws new glyphs on other threads while the frame goes on, and brings all of them to the GPU before anybody sees it.</summary>
internal static class GlyphPainter {
    readonly record struct Order(FontAtlas Atlas, int Generation, FontSource Source, Glyph Glyph, float Size, byte[] Field);

    // A quarter of the cores: the frame needs the others.
    static readonly int mostPainters = Math.Max(1, Environment.ProcessorCount / 4);

    static readonly object gate = new();
    static readonly Queue<Order> wanted = [], painted = [];
    static readonly List<FontAtlas> changed = [];
    static int painters;
    static int open;                                    // ordered and not yet delivered; main thread

    /// <summary>Draws a glyph at its place in the atlas, soon. Without a GPU nobody would see it.</summary>
    public static void Add(FontAtlas atlas, FontSource source, Glyph glyph, float size) {
        if (!Gpu.IsPresent || glyph.Area.Width == 0) return;
        int bytes = (glyph.Area.Width + 2 * atlas.Margin) * (glyph.Area.Height + 2 * atlas.Margin);
        open++;
        lock (gate) {
            wanted.Enqueue(new(atlas, atlas.Generation, source, glyph, size, ArrayPool<byte>.Shared.Rent(bytes)));
            if (painters >= mostPainters) return;
            painters++;
        }
        ThreadPool.UnsafeQueueUserWorkItem(static _ => Work(), null);
    }

    /// <summary>Before something is drawn: nobody sees half a word.</summary>
    public static void Deliver() {
        if (open == 0) return;
        Take(true);
        foreach (var atlas in changed) atlas.Upload();
        changed.Clear();
    }

    /// <summary>When the engine stops: nobody waits for these any more.</summary>
    public static void Stop() => Take(false);

    static void Take(bool send) {
        while (open > 0) {
            Order order;
            bool isPainted;
            lock (gate) {
                // Helps, since a busy machine may let the others wait for long.
                while (!(isPainted = painted.TryDequeue(out order)) && !wanted.TryDequeue(out order)) Monitor.Wait(gate);
            }
            if (!isPainted && send) Paint(order);
            open--;
            if (send && order.Generation == order.Atlas.Generation && order.Atlas.Take(order.Glyph.Area, order.Field)) changed.Add(order.Atlas);
            ArrayPool<byte>.Shared.Return(order.Field);
        }
    }

    static void Work() {
        while (true) {
            Order order;
            lock (gate)
                if (!wanted.TryDequeue(out order)) {
                    painters--;
                    return;
                }
            Paint(order);
            lock (gate) {
                painted.Enqueue(order);
                Monitor.Pulse(gate);
            }
        }
    }

    static void Paint(in Order order) {
        try { GlyphField.Draw(order.Source, order.Glyph, order.Size, order.Atlas.Margin, order.Field); }
        catch (Exception e) {
            Array.Clear(order.Field);                   // shows nothing
            Log.Exception(e);
        }
    }
}
