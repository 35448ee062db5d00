namespace Vexmoor;

/// <summary>Kind of a resource that a data loader asks for.</summary>
public enum EVexaResType {
    SceneNode, Engine, Sprite, SpriteAtlas, Texture, Atlas, Font, Asset, Material, Bytes, Audio, Txt, Lua, PB,
    AssetBundle, Unknown, Video, Bank, Playable, Anim, RenderTexture, SdfFontAsset, Controller, Mesh, Prefab, MMapFile, BData
}
