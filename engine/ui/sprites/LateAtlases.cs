namespace Engine.UI;

/// <summary>Brings sprites, and the images that show them, together with atlases that come after them.</summary>
static class LateAtlases {
    static readonly List<WeakReference<Sprite>> sprites = [];
    static readonly List<Image> showing = [];
    static readonly List<(Image Image, string Atlas)> waiting = [];

    public static void Keep(Sprite sprite) => sprites.Add(new(sprite));

    /// <summary>An enabled image shows such a sprite from now on; its atlas is asked for when it isn't there.</summary>
    public static void Add(Image image, Sprite sprite) {
        if (!showing.Contains(image)) showing.Add(image);
        string name = sprite.AtlasName;
        if (sprite.Texture == null && waiting.Contains((image, name))) return;
        StopWaiting(image);                             // for another one
        if (sprite.Texture != null) return;
        waiting.Add((image, name));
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
        sprites.Clear();
        waiting.Clear();
        showing.Clear();
        SpriteAtlas.Forget();
    }

    static void Take(string name, SpriteAtlas atlas) {
        MainThread.Check();
        if (!atlas.Alive()) return;
        sprites.RemoveAll(static weak => !weak.TryGetTarget(out var sprite) || !sprite.Alive());
        foreach (var weak in sprites)
            if (weak.TryGetTarget(out var sprite) && sprite.AtlasName == name && atlas.PictureOf(sprite.Name) is { } picture) sprite.Take(atlas, picture);
        foreach (var image in showing) if (image.ShownSprite is { Texture: not null } sprite && sprite.AtlasName == name) image.MarkAll();
        for (int i = waiting.Count - 1; i >= 0; i--) {
            if (i >= waiting.Count || waiting[i].Atlas != name || waiting[i].Image is not { ShownSprite.Texture: not null } image) continue;
            waiting.RemoveAt(i);
            try { Image.AtlasBound?.Invoke(atlas, image); } catch (Exception e) { Log.Exception(e, image); }
        }
    }
}
