using System.Runtime.CompilerServices;
using Client.Stage;
using Engine;
using Engine.Graphics;
using Engine.UI;
using Vexmoor.Base;

namespace Client.UI;

/// <summary>Shows textures by name: out of a shared atlas if they are there, else loaded.</summary>
public sealed class LC_DynamicAtlasUtils {
    const string ATLAS_NAME = "CommonTextureAtlas";

    readonly List<long> _handleIdList = [];
    readonly ConditionalWeakTable<RawImage, object> wanted = [];        // the last request of each image
    RenderTextureKeyAtlas<string>? _renderTextureKeyAtlas;

    public void CreateRenderTextureAtlas() {
        _renderTextureKeyAtlas?.Dispose();
        _renderTextureKeyAtlas = DynamicAtlasManager.Open(
            new RenderTextureKeyAtlas<string>(ATLAS_NAME, BOX_PACKER_TYPE.GreedyCol), 2, ATLAS_SIZE.SIZE_1024, ATLAS_SIZE.SIZE_2048);
    }

    /// <summary>The number to give to <see cref="ClearRawImage"/>; 0 when nothing had to be loaded.</summary>
    public long SetRawImage(RawImage? component, int loadType, string textureName) {
        if (!component.Alive()) return 0;
        var request = new object();
        wanted.AddOrUpdate(component, request);
        if (DynamicAtlasConst.SetTextureAtlas(component, ATLAS_NAME, textureName)) return 0;
        long id = CoreSetting.m_kResourceLoader?.LoadUObjectToID(textureName, loadType, loaded => Take(component, request, loaded)) ?? 0;
        if (id > 0) _handleIdList.Add(id);
        return id;
    }

    /// <summary>The image no longer follows the atlas, and what was loaded for it goes.</summary>
    public void ClearRawImage(RawImage? component, long handleId, string textureName) {
        if (component is not null) {
            DynamicAtlasConst.ClearTextureAtlas(component);
            wanted.Remove(component);
        }
        if (_handleIdList.Remove(handleId)) CoreSetting.m_kResourceLoader?.UnLoadUObjectByID(handleId);
    }

    void Take(RawImage image, object request, long id) {
        if (id <= 0) return;
        if (!image.Alive() || !_handleIdList.Contains(id)) {
            _handleIdList.Remove(id);
            CoreSetting.m_kResourceLoader?.UnLoadUObjectByID(id);
        } else if (wanted.TryGetValue(image, out object? last) && last == request)          // else it wants another one by now
            (image.Texture, image.UV) = (CoreSetting.m_kResourceLoader?.GetIDObject(id) as Texture2D, new(0, 0, 1, 1));
    }
}
