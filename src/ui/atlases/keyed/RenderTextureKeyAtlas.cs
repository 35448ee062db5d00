namespace Client.UI;

/// <summary>Keys for an atlas that is drawn into.</summary>
public sealed class RenderTextureKeyAtlas<T>(string name, BOX_PACKER_TYPE boxPackerType)
    : DynamicKeyAtlas<T>(new RenderTextureAtlas(name, boxPackerType), true) where T : notnull;
