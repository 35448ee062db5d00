using Engine.Graphics;

namespace Engine.Videos;

/// <summary>
/// The newest picture of a film, on its way from the decoder to a texture. The program never waits for the decoder, which waits for a copy at most.
/// </summary>
sealed unsafe class FilmPictures {
    readonly Lock gate = new();
    byte[] writing = [], ready = [];
    int width, height, pitch;
    bool isNew;

    /// <summary>The decoder knows their format. On a busy computer all pictures of a short film may still come too late to be shown.</summary>
    public volatile bool AreKnown;

    /// <summary>The decoder's thread: a film has begun, or its size has changed. Rows are longer than needed, since it writes in blocks.</summary>
    public void Shape(int width, int height, out int pitch, out int lines) {
        (pitch, lines) = ((width * 4 + 63) & ~63, (height + 31) & ~31);
        int size = pitch * lines;
        lock (gate) {
            (this.width, this.height, this.pitch, isNew) = (width, height, pitch, false);
            if (writing.Length != size) (writing, ready) = (New(size), New(size));       // a film that begins anew has its own
        }
        AreKnown = true;
    }

    /// <summary>The decoder's thread: where the next picture goes.</summary>
    public nint Place => (nint)System.Runtime.CompilerServices.Unsafe.AsPointer(ref writing[0]);

    /// <summary>The decoder's thread: that picture is due.</summary>
    public void Show() {
        lock (gate) (writing, ready, isNew) = (ready, writing, true);
    }

    /// <summary>Main thread: brings the texture up to date.</summary>
    public void Take(ref Texture2D? texture) {
        lock (gate) {
            if (!isNew) return;
            isNew = false;
            var (w, h) = (width, height);
            if (!texture.Alive() || texture.Width != w || texture.Height != h) {
                if (texture.Alive()) texture.DestroyNow();
                texture = new(w, h) { Name = "Film", Wrap = TextureWrap.Clamp };
            }
            var to = texture.Pixels.Span;
            for (int y = 0; y < h; y++) ready.AsSpan(y * pitch, w * 4).CopyTo(to[((h - 1 - y) * w * 4)..]);     // textures begin with the lowest row
        }
        texture.Upload();
    }

    static byte[] New(int size) => GC.AllocateArray<byte>(size, pinned: true);
}
