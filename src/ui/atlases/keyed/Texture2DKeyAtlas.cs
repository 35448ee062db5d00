using Engine.Graphics;

namespace Client.UI;

/// <summary>Keys for an atlas that gives sprites.</summary>
public sealed class Texture2DKeyAtlas<T>(string name, BOX_PACKER_TYPE boxPackerType, TextureFormat format, int pixelsPerUnit)
    : DynamicKeyAtlas<T>(new Texture2DAtlas(name, boxPackerType, format, pixelsPerUnit), true) where T : notnull;
