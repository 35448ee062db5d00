using Client.Content;
using Engine;
using Engine.Graphics;
using Engine.UI;
using Vexmoor;

namespace Client.UI;

// Groups: up to five atlases with one name, each filled when the one before it is full.
public sealed partial class DynamicAtlasManager {
    const int PageCount = 5, PagePadding = 8;

    /// <summary>
    /// Shows the picture of a loaded asset out of the group, and puts it there first if it is new. Gives the sprite that the image shows; none when that
    /// failed.
    /// </summary>
    public Sprite? LoadSpriteToDynamicAtlas(string? dynamicAtlasName, long resHandle, Image? img, BOX_PACKER_TYPE boxPackerType) {
        if (resHandle == 0 || string.IsNullOrEmpty(dynamicAtlasName) || !img.Alive()) return null;
        if (NewResourceManager.Instance.GetHandle(resHandle)?.Asset is not EngineObject asset || !asset.Alive()) {
            GS_Debug.LogError("LoadSpriteToDynamicAtlas: resHandle {0} 资源无效或已卸载", resHandle);
            return null;
        }
        if ((asset is Sprite sprite ? sprite.Texture : asset as Texture2D) is not { } texture) {
            GS_Debug.LogError("LoadSpriteToDynamicAtlas failed: 非法资源类型 " + asset.Name);
            return null;
        }
        return ShowInGroup(dynamicAtlasName, texture, img, boxPackerType);
    }

    /// <summary>The same for any texture, under its name.</summary>
    internal Sprite? ShowInGroup(string dynamicAtlasName, Texture texture, Image img, BOX_PACKER_TYPE boxPackerType) {
        if (EnsureTextureInAtlasGroup(dynamicAtlasName, boxPackerType, texture) is not { } page || !SetTextureAtlas(img, page, texture.Name)) return null;
        if (img.Sprite == null) GS_Debug.LogError("LoadSpriteToDynamicAtlas failed: atlas={0}, tex={1}", page, texture.Name);
        return img.Sprite;
    }

    /// <summary>The image no longer follows the atlas; it keeps what it shows.</summary>
    public void RemoveImageBindHandle(Image? img) { if (img is not null) ClearTextureAtlas(img); }

    static string PageName(string baseName, int number) => number == 0 ? baseName : $"{baseName}_{number}";

    string? EnsureTextureInAtlasGroup(string baseName, BOX_PACKER_TYPE boxPackerType, Texture? texture) {
        if (!texture.Alive()) return null;
        for (int i = 0; i < PageCount; i++) {
            string name = PageName(baseName, i);
            var page = GetKeyAtlas<string>(name);
            bool isNew = page == null;
            page ??= CreateKeyAtlas(name, boxPackerType);
            if (page.Put(texture.Name, texture) >= 0) return name;
            if (isNew) break;                           // not even an empty page has room for it
        }
        GS_Debug.LogError("DynamicAtlas: {0}({1}x{2}) 超出图集 maxSize，无法写入", texture.Name, texture.Width, texture.Height);
        return null;
    }

    static Texture2DKeyAtlas<string> CreateKeyAtlas(string name, BOX_PACKER_TYPE boxPackerType) {
        bool isMobile = App.Device.IsPhone;
        var page = new Texture2DKeyAtlas<string>(name, boxPackerType, TextureFormat.Rgba8, 100);
        page.atlas.filterMode = TextureFilter.Point;
        return Open(page, PagePadding, isMobile ? ATLAS_SIZE.SIZE_256 : ATLAS_SIZE.SIZE_512, isMobile ? ATLAS_SIZE.SIZE_2048 : ATLAS_SIZE.SIZE_4096);
    }
}
