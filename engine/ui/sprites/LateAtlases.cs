namespace Engine.UI;

/// <summary>Brings sprites, and the images that show them, together with atlases that come after them.</summary>
static class LateAtlases {
    static readonly List<WeakReference<Sprite>> sprites = [];
    static readonly List<Image> waiting = [], showing = [];

    public static void Keep(Sprite sprite) => sprites.Add(new(sprite));

    /// <summary>An enabled image shows such a sprite from now on; its atlas is asked for when it isn't there.</summary>
    public static void Add(Image image, Sprite sprite) {
        if (!showing.Contains(image)) showing.Add(image);
        if (sprite.Texture != null || waiting.Contains(image)) return;
        waiting.Add(image);
        string name = sprite.AtlasName;
        SpriteAtlas.Request(name, atlas => Take(name, atlas));
    }

    public static void Remove(Image image) {
        showing.Remove(image);
        waiting.Remove(image);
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
            if (i >= waiting.Count || waiting[i].ShownSprite is not { Texture: not null } sprite || sprite.AtlasName != name) continue;
            var image = waiting[i];
            waiting.RemoveAt(i);
            try { Image.AtlasBound?.Invoke(atlas, image); } catch (Exception e) { Log.Exception(e, image); }
        }
    }
}
