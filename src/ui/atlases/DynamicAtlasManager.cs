using Engine.Graphics;
using Engine.Maths;
using Vexmoor.Base;

namespace Client.UI;

/// <summary>Knows all atlases that are made while the game runs, by name. Of two with one name the first counts.</summary>
public sealed partial class DynamicAtlasManager : SingletonBehaviour<DynamicAtlasManager> {
    const string UIVTDrawTextureShaderName = "UI/VTDrawTexture", ATLAS_NAME = "MeshUITextureAtlas";

    readonly List<IDynamicAtlas> _listAtlas = [];
    readonly Dictionary<string, IDynamicAtlas> _dicAtlas = [];
    readonly Dictionary<string, object> _keyAtlas = []; // their keys are of different kinds
    RenderTextureKeyAtlas<string>? _renderTextureKeyAtlas;

    public IReadOnlyList<IDynamicAtlas> listAtlas => _listAtlas;

    /// <summary>Once pictures can be drawn.</summary>
    public override void Init() => RenderTextureAtlas.Init(Shader.Find(UIVTDrawTextureShaderName));

    /// <summary>At the end of the game.</summary>
    public override void Uninit() {
        UnInit();
        foreach (var page in _listAtlas.ToArray()) page.Dispose();
        _keyAtlas.Clear();
    }

    /// <summary>Ends all atlases but the compressed pages, which go on to be shown over the world. New ones may be made afterwards.</summary>
    public void UnInit() {
        foreach (var atlas in _listAtlas.ToArray()) if (atlas is not CompressedTextureAtlas) atlas.Dispose();
        foreach (string name in _keyAtlas.Keys) if (!_dicAtlas.ContainsKey(name)) _keyAtlas.Remove(name);
        _renderTextureKeyAtlas = null;
    }

    // ---- by name ----

    /// <summary>Every new atlas enters itself.</summary>
    public void AddAtlas(IDynamicAtlas t) { if (t.name is { } name && _dicAtlas.TryAdd(name, t)) _listAtlas.Add(t); }

    public void RemoveAtlas(IDynamicAtlas? t) {
        if (t?.name is not { } name || _dicAtlas.GetValueOrDefault(name) != t) return;
        _dicAtlas.Remove(name);
        _listAtlas.Remove(t);
    }

    public IDynamicAtlas? GetAtlas(string name) => _dicAtlas.GetValueOrDefault(name);

    public void AddKeyAtlas<T>(DynamicKeyAtlas<T>? keyAtlas) where T : notnull { if (keyAtlas?.atlas.name is { } name) _keyAtlas.TryAdd(name, keyAtlas); }

    public void RemoveKeyAtlas<T>(DynamicKeyAtlas<T>? keyAtlas) where T : notnull {
        if (keyAtlas?.atlas.name is { } name && _keyAtlas.GetValueOrDefault(name) == keyAtlas) _keyAtlas.Remove(name);
    }

    /// <summary>None also when its keys are of another kind.</summary>
    public DynamicKeyAtlas<T>? GetKeyAtlas<T>(string name) where T : notnull => _keyAtlas.GetValueOrDefault(name) as DynamicKeyAtlas<T>;

    // ---- ready-made ones ----

    /// <summary>The one that <see cref="SetImage"/> fills, anew. It has its full size from the beginning: scripts keep places in it.</summary>
    public void CreateRenderTextureAtlas() {
        _renderTextureKeyAtlas?.Dispose();
        _renderTextureKeyAtlas = Open(new RenderTextureKeyAtlas<string>(ATLAS_NAME, BOX_PACKER_TYPE.GreedyCol), 2, ATLAS_SIZE.SIZE_2048, ATLAS_SIZE.SIZE_2048);
    }

    public RenderTextureKeyAtlas<string> CreateRenderTexAtlas(string kAtlasName) =>
        Open(new RenderTextureKeyAtlas<string>(kAtlasName, BOX_PACKER_TYPE.GreedyRow), 8, ATLAS_SIZE.SIZE_1024, ATLAS_SIZE.SIZE_1024);

    /// <summary>A page of compressed pictures.</summary>
    public CompressedTextureKeyAtlas<string> CreateCompressedTexAtlas(string kAtlasName) =>
        Open(new CompressedTextureKeyAtlas<string>(kAtlasName, BOX_PACKER_TYPE.GreedyCol), 8, ATLAS_SIZE.SIZE_1024, ATLAS_SIZE.SIZE_1024);

    /// <summary>Sets the sizes of a new atlas, and packs it once, empty, so that it has a texture.</summary>
    internal static T Open<T>(T keyAtlas, int padding, ATLAS_SIZE minSize, ATLAS_SIZE maxSize) where T : DynamicKeyAtlas<string> {
        var atlas = keyAtlas.atlas;
        (atlas.padding, atlas.minSize, atlas.maxSize) = (padding, minSize, maxSize);
        keyAtlas.Pack(new Dictionary<string, Texture>());
        return keyAtlas;
    }

    // ---- the shared one ----

    /// <summary>The cell of a name, which gets this picture if it is new, also in another language; -1 when there is no room.</summary>
    public int SetImage(Texture texture, string textureName) {
        if (_renderTextureKeyAtlas == null) CreateRenderTextureAtlas();
        return _renderTextureKeyAtlas!.Put(textureName, texture);
    }

    /// <summary>Where a cell of the shared atlas lies, 0 to 1.</summary>
    public Rect? GetTextureRect(int idx) => _renderTextureKeyAtlas?.GetUvRect(idx);
}
