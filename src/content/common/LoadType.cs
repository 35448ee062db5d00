namespace ZkAsset;

/// <summary>Kind of a requested asset. The numbers are stored in content files and used by scripts.</summary>
public enum LoadType {
    SceneNode = 0,
    Engine = 1,                                         // a scene
    Sprite = 2,
    SpriteAtlas = 3,
    Texture = 4,
    Atlas = 5,
    Font = 6,
    Asset = 7,
    Material = 8,
    Bytes = 9,
    Audio = 10,
    Txt = 11,
    Lua = 12,
    PB = 13,
    AssetBundle = 14,
    Unknown = 15,                                       // the manifest decides
    Video = 16,
    Bank = 17,
    Playable = 18,
    Anim = 19,
    RenderTexture = 20,
    SdfFontAsset = 21,
    Controller = 22,
    Mesh = 23,
    Prefab = 24,
    SpriteAtlasAsset = 25,
    BData = 26,
    MMapFile = 27
}
