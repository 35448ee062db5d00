using Engine;
using Engine.Graphics;
using Engine.Maths;
using Engine.Scenes;

namespace Client.UI;

/// <summary>What all atlases do alike: find a place, have a texture that is large enough, draw the picture there, and tell who shows it.</summary>
public abstract class DynamicAtlasBase<T> : IDynamicAtlas where T : Texture {
    readonly IBoxPacker _boxPacker;
    readonly List<Vector2Int> sizes = [];               // of the pictures; the packer may give them more room
    protected T? _atlas;
    TextureFilter _filterMode = TextureFilter.Bilinear;
    string? _name;

    protected DynamicAtlasBase(string name, BOX_PACKER_TYPE packer) {
        (_name, _boxPacker) = (name, BoxPackerBase.Create(packer));
        DynamicAtlasManager.Instance.AddAtlas(this);
    }

    public string? name => _name;
    public T? atlasT => _atlas.Alive() ? _atlas : null;
    public Texture? atlas => atlasT;
    public int width => atlasT?.Width ?? 0;
    public int height => atlasT?.Height ?? 0;
    public int count => _boxPacker.count;
    public int padding { get => _boxPacker.padding; set => _boxPacker.padding = value; }
    public ATLAS_SIZE minSize { get => _boxPacker.minSize; set => _boxPacker.minSize = value; }
    public ATLAS_SIZE maxSize { get => _boxPacker.maxSize; set => _boxPacker.maxSize = value; }
    public Action? OnRebuild { get; set; }

    public TextureFilter filterMode {
        get => _filterMode;
        set {
            _filterMode = value;
            if (atlasT is { } texture) texture.Filter = value;
        }
    }

    /// <summary>Where a picture lies, in pixels; none for an unknown cell.</summary>
    public RectInt? GetCell(int index) => _boxPacker.GetCellAt(index) is { } room ? new(room.Position, sizes[index]) : null;

    public virtual bool Pack(IReadOnlyList<Vector2Int> subRectsSize) {
        if (!_boxPacker.PackRects([.. subRectsSize.Select(Room)])) return false;
        sizes.Clear();
        sizes.AddRange(subRectsSize);
        Renew(keep: false);
        OnBoxRebuilded();
        return true;
    }

    public virtual bool Pack(IReadOnlyList<Texture> textures) {
        Vector2Int[] wanted = [.. textures.Select(SizeOf)];
        if (!_boxPacker.PackRects([.. wanted.Select(Room)])) return false;
        sizes.Clear();
        sizes.AddRange(wanted);
        Renew(keep: false);
        for (int i = 0; i < wanted.Length; i++) if (CanTake(textures[i])) TryDraw(textures[i], GetCell(i)!.Value);
        OnBoxRebuilded();
        return true;
    }

    public virtual int Add(Vector2Int subRectSize) {
        int index = AddCell(subRectSize, out bool isNew);
        if (isNew) OnBoxRebuilded();
        return index;
    }

    public virtual int Add(Texture texture) {
        if (!CanTake(texture)) return -1;               // before it has a cell, which nobody could take back
        int index = AddCell(SizeOf(texture), out bool isNew);
        bool isDrawn = index >= 0 && TryDraw(texture, GetCell(index)!.Value);
        if (isNew) OnBoxRebuilded();
        return isDrawn ? index : -1;
    }

    public virtual bool Remove(int index) => _boxPacker.RemoveRect(index);

    public virtual void Clear() {
        Unbind();
        _boxPacker.ClearRects();
        sizes.Clear();
    }

    public virtual bool Draw(int index, Texture? texture) => texture.Alive() && GetCell(index) is { } cell && CanTake(texture) && TryDraw(texture, cell);

    public virtual void Dispose() {
        if (_name == null) return;
        Unbind();
        Scene.Find<DynamicAtlasManager>()?.RemoveAtlas(this);
        _name = null;
        _boxPacker.Dispose();
        _atlas.DestroyNow();
        _atlas = null;
    }

    // ---- what the kinds differ in ----

    /// <summary>An empty texture.</summary>
    protected abstract T Make(int width, int height);

    /// <summary>Whether such a picture can get into the texture at all; says why not.</summary>
    protected virtual bool CanTake(Texture texture) => texture.Alive();

    /// <summary>Puts a picture where it belongs; false when that failed.</summary>
    protected abstract bool DrawTexture(Texture texture, RectInt cell);

    /// <summary>The room that the packer has to find for a picture.</summary>
    protected virtual Vector2Int Room(Vector2Int size) => size;

    /// <summary>The texture is another one.</summary>
    protected virtual void OnBoxRebuilded() => OnRebuild.Tell();

    // ---- steps ----

    int AddCell(Vector2Int size, out bool isNew) {
        isNew = false;
        int index = _boxPacker.AddRect(Room(size));
        if (index < 0) return index;
        sizes.Add(size);
        isNew = width != _boxPacker.width || height != _boxPacker.height;
        if (isNew) Renew(keep: true);
        return index;
    }

    // One as large as the packer says. The cells keep their places in it, unless all are placed anew.
    void Renew(bool keep) {
        var (old, made) = (atlasT, Make(_boxPacker.width, _boxPacker.height));
        (made.Name, made.Filter, made.Wrap) = (_name ?? "", _filterMode, TextureWrap.Clamp);
        if (keep && old != null) Copy(old, made);
        _atlas = made;
        old.DestroyNow();
    }

    static void Copy(T from, T to) {
        var part = new RectInt(0, 0, Math.Min(from.Width, to.Width), Math.Min(from.Height, to.Height));
        if (Gpu.IsPresent) CommandList.Now.Copy(from, part, to, 0, 0);
        else if (from is Texture2D source && to is Texture2D target) PixelCopy.Draw(source, target, part);
    }

    bool TryDraw(Texture texture, RectInt cell) {
        try { return DrawTexture(texture, cell); } catch (Exception e) {
            Log.Error($"DynamicAtlas \"{_name}\": \"{texture.Name}\" can't be drawn into it: {e.Message}");
            return false;
        }
    }

    // Who shows a cell would soon show what others draw there.
    void Unbind() => Scene.Find<DynamicAtlasManager>()?.Unbind(this);

    static Vector2Int SizeOf(Texture texture) => texture.Alive() ? new(texture.Width, texture.Height) : default;
}
