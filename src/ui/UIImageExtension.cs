using Engine.UI;

namespace Client.UI;

/// <summary>Names of the assets that images show. They are not known: the empty text.</summary>
public static class UIImageExtension {
    public static string GetImageSpriteFullName(Image image) => "";
    public static string GetRawImageSpriteFullName(RawImage image) => "";
}
