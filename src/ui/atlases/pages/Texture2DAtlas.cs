using Engine.Graphics;

namespace Client.UI;

/// <summary>Takes pictures one by one, and grows with them.</summary>
public class Texture2DAtlas(string name, BOX_PACKER_TYPE boxPackerType, TextureFormat format, int pixelsPerUnit)
    : Texture2DAtlasBase(name, boxPackerType, format, pixelsPerUnit);
