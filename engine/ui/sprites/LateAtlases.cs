/*
 * Keeps the images that show atlas sprites, and those among them whose sprite has no texture yet.
 * Add requests the missing atlas by name, and Take, run when it arrives, hands it to the sprites,
 * then redraws and notifies the images.
 */
using Engine.Graphics;

namespace Engine.UI;

/// <summary>Brings images together with atlases that come after them.</summary>
static class LateAtlases {
    static readonly List<Image> showing = [];
    static readonly List<(Image Image, string Atlas)> waiting = [];

    /// <summary>An enabled image shows such a sprite from now on; its atlas is asked for when it isn't there.</summary>
    public static void Add(Image image, Sprite sprite) {
        if (!showing.Contains(image)) showing.Add(image);
        string name = sprite.AtlasName;
        // Already waiting for this atlas, so it isn't requested twice.
        if (sprite.Texture == null && waiting.Contains((image, name))) return;
        StopWaiting(image);                             // for another one
        if (sprite.Texture != null) return;
        waiting.Add((image, name));
        // The entry is listed first, so Take finds it even if called back at once.
        SpriteAtlas.Request(name, atlas => Take(name, atlas));
    }

    public static void Remove(Image image) {
        showing.Remove(image);
        StopWaiting(image);
    }

    static void StopWaiting(Image image) {
        for (int i = waiting.Count - 1; i >= 0; i--) if (waiting[i].Image == image) waiting.RemoveAt(i);
    }

    public static void Forget() {
        waiting.Clear();
        showing.Clear();
        Sprite.ForgetLate();
        SpriteAtlas.Forget();
    }

    static void Take(string name, SpriteAtlas atlas) {
        MainThread.Check();
        if (!atlas.Alive()) return;
        // Must come first: both loops below pick images by their sprite having a texture.
        Sprite.TakeLate(name, atlas);
        foreach (var image in showing) if (image.ShownSprite is { Texture: not null } sprite && sprite.AtlasName == name) image.MarkAll();
        for (int i = waiting.Count - 1; i >= 0; i--) {
            // Listeners told below may remove entries, so the index is checked again.
            if (i >= waiting.Count || waiting[i].Atlas != name || waiting[i].Image is not { ShownSprite.Texture: not null } image) continue;
            waiting.RemoveAt(i);
            Image.AtlasBound.Tell(atlas, image, image);
        }
    }
}
