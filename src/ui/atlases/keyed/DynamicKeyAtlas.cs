using Client.Content;
using Engine;
using Engine.Graphics;
using Engine.Maths;

namespace Client.UI;

/// <summary>A picture with its key.</summary>
public readonly record struct DynamicSubTextureInfo<T>(T key, Texture texture);

/// <summary>A size with its key.</summary>
public readonly record struct DynamicSubBoxInfo<T>(T key, Vector2Int subRectSize);

/// <summary>An atlas whose cells have keys: names, numbers, whatever its users have.</summary>
public class DynamicKeyAtlas<T> : IDisposable where T : notnull {
    Dictionary<T, int> _dicIndex = [];
    readonly Dictionary<int, int> drawnIn = [];         // what the player had chosen as each cell was drawn
    readonly Dictionary<(T, Vector2Int), int> left = [];        // cells that a key has had for pictures of other sizes
    readonly IDynamicAtlas _dynamicAtlas;
    readonly bool _autoDisposeAtlas;

    public DynamicKeyAtlas(IDynamicAtlas dynamicAtlas, bool autoDisposeAtlas) {
        (_dynamicAtlas, _autoDisposeAtlas) = (dynamicAtlas, autoDisposeAtlas);
        DynamicAtlasManager.Instance.AddKeyAtlas(this);
    }

    public IDynamicAtlas atlas => _dynamicAtlas;

    /// <summary>The pictures of the last pack, in the order of their cells.</summary>
    public List<Texture> textures { get; private set; } = [];

    /// <summary>The cell of a key; -1 for an unknown one.</summary>
    public int GetIndex(T key) => _dicIndex.TryGetValue(key, out int index) ? index : -1;

    // ---- all anew: false when they don't fit, and then nothing has changed ----

    /// <summary>Of two with one key, the first counts.</summary>
    public bool Pack(DynamicSubTextureInfo<T>[] buildInfos) {
        var (keys, pictures) = (new Dictionary<T, int>(), new List<Texture>());
        for (int i = 0; i < buildInfos.Length; i++) {
            if (keys.TryAdd(buildInfos[i].key, pictures.Count)) pictures.Add(buildInfos[i].texture);
            else TellTwice(buildInfos[i].key, keys, i);
        }
        return PackTextures(pictures, keys);
    }

    public bool Pack(Dictionary<T, Texture> buildInfosDic) => PackTextures([.. buildInfosDic.Values], Numbered(buildInfosDic.Keys));

    /// <summary>Without keys.</summary>
    public bool Pack(Texture[] textures) => PackTextures([.. textures], []);

    /// <summary>Empty cells. A key that comes twice leaves one without size.</summary>
    public bool Pack(DynamicSubBoxInfo<T>[] subRectsSize) {
        var (keys, sizes) = (new Dictionary<T, int>(), new Vector2Int[subRectsSize.Length]);
        for (int i = 0; i < sizes.Length; i++) {
            if (keys.TryAdd(subRectsSize[i].key, i)) sizes[i] = subRectsSize[i].subRectSize;
            else TellTwice(subRectsSize[i].key, keys, i);
        }
        return PackSizes(sizes, keys);
    }

    public bool Pack(Dictionary<T, Vector2Int> subRectsSize) => PackSizes([.. subRectsSize.Values], Numbered(subRectsSize.Keys));

    /// <summary>Without keys.</summary>
    public bool Pack(Vector2Int[] subRectsSize) => PackSizes(subRectsSize, []);

    // ---- one by one ----

    /// <summary>The new cell; -1 when the key is known already, or there is no room.</summary>
    public int Add(T key, Texture texture) {
        if (_dicIndex.ContainsKey(key)) {
            Log.Error($"DynamicAtlas key hit:{key}");
            return -1;
        }
        int index = _dynamicAtlas.Add(texture);
        if (index < 0) return index;
        _dicIndex.Add(key, index);
        drawnIn[index] = AssetMetaMapper.Instance.Choice;
        return index;
    }

    /// <summary>
    /// The cell of a key, which gets this picture if it has none, or one of before another language or quality was chosen: in the same place, or in a cell
    /// of its own if its size differs. Whoever shows the key follows. -1: there is no room.
    /// </summary>
    internal int Put(T key, Texture texture, out bool isDrawn) {
        int old = GetIndex(key), index = old, now = AssetMetaMapper.Instance.Choice;
        if (isDrawn = old < 0) return Add(key, texture);
        if (texture.IsAside || drawnIn.GetValueOrDefault(old, now) == now) return old;
        var size = new Vector2Int(texture.Width, texture.Height);
        if (_dynamicAtlas.GetCell(old) is { } cell && cell.Size != size) {
            left[(key, cell.Size)] = old;
            if (!left.Remove((key, size), out index)) index = _dynamicAtlas.Add(size);
        }
        if (!(isDrawn = index >= 0 && _dynamicAtlas.Draw(index, texture))) {
            _dicIndex.Remove(key);
            return -1;
        }
        (_dicIndex[key], drawnIn[index]) = (index, now);
        if (index != old) DynamicAtlasManager.Instance.Renumber(_dynamicAtlas, number => number == old ? index : number);
        return index;
    }

    internal int Put(T key, Texture texture) => Put(key, texture, out _);

    public int Add(Texture texture) => _dynamicAtlas.Add(texture);
    public int Add(Vector2Int subRectSize) => _dynamicAtlas.Add(subRectSize);
    public bool Remove(T key) => _dynamicAtlas.Remove(GetIndex(key));
    public bool RemoveAt(int index) => _dynamicAtlas.Remove(index);

    public void Clear() {
        _dynamicAtlas.Clear();
        _dicIndex.Clear();
        ForgetCells();
    }

    public bool Draw(T key, Texture texture) => DrawAt(GetIndex(key), texture);
    public bool DrawAt(int index, Texture texture) => _dynamicAtlas.Draw(index, texture);

    /// <summary>Where a cell lies in the texture, 0 to 1; none for atlases that give sprites.</summary>
    public Rect? GetUvRect(int idx) => _dynamicAtlas switch {
        RenderTextureAtlas drawn => drawn.GetUvRect(idx),
        CompressedTextureAtlas packed => packed.GetUvRect(idx),
        _ => null
    };

    public void Dispose() {
        Engine.Scenes.Scene.Find<DynamicAtlasManager>()?.RemoveKeyAtlas(this);
        if (_autoDisposeAtlas) _dynamicAtlas.Dispose();
        _dicIndex.Clear();
        textures.Clear();
        GC.SuppressFinalize(this);
    }

    bool PackTextures(List<Texture> pictures, Dictionary<T, int> keys) {
        if (!_dynamicAtlas.Pack(pictures)) return false;
        textures = pictures;
        Take(keys);
        for (int i = 0; i < pictures.Count; i++) drawnIn[i] = AssetMetaMapper.Instance.Choice;
        return true;
    }

    bool PackSizes(Vector2Int[] sizes, Dictionary<T, int> keys) {
        if (!_dynamicAtlas.Pack(sizes)) return false;
        Take(keys);
        return true;
    }

    // Who shows a key goes on showing it, wherever it lies now.
    void Take(Dictionary<T, int> keys) {
        ForgetCells();
        var before = _dicIndex;
        _dicIndex = keys;
        if (before.Count == 0) return;
        var moved = new Dictionary<int, int>();
        foreach (var (key, index) in before) moved[index] = keys.GetValueOrDefault(key, -1);
        DynamicAtlasManager.Instance.Renumber(_dynamicAtlas, old => moved.GetValueOrDefault(old, old));
    }

    void ForgetCells() {
        drawnIn.Clear();
        left.Clear();
    }

    static Dictionary<T, int> Numbered(IEnumerable<T> keys) {
        var numbers = new Dictionary<T, int>();
        foreach (var key in keys) numbers.Add(key, numbers.Count);
        return numbers;
    }

    static void TellTwice(T key, Dictionary<T, int> keys, int position) => Log.Error($"DynamicAtlas key hit:{key} , {keys[key]} > {position}");
}
