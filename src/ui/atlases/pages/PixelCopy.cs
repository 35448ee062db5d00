using Engine.Graphics;
using Engine.Maths;

namespace Client.UI;

/// <summary>Copies pixels without a graphics card.</summary>
static class PixelCopy {
    /// <summary>The lower left part of a picture, as large as the place.</summary>
    public static void Draw(Texture2D source, Texture2D target, RectInt place) {
        for (int y = 0; y < Math.Min(place.Height, source.Height); y++)
            for (int x = 0; x < Math.Min(place.Width, source.Width); x++) target.SetPixel(place.X + x, place.Y + y, source.GetPixel(x, y));
        target.Upload(place);
    }
}
