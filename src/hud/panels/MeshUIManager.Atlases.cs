using Client.UI;
using Engine;
using Engine.Graphics;
using Engine.Maths;

namespace HUDUber;

// Pictures of panels: packed into atlases, each of which is a layer of the one texture that the material shows.
public sealed partial class MeshUIManager {
    /// <summary>The layer of the first atlas of animations.</summary>
    internal const int MAX_NORMAL_ATLAS_NUM = 2;
    const int Side = 1024;

    static int DynamicAtlasCount;                       // for their names, of which each may be there once

    readonly List<CompressedTextureKeyAtlas<string>> m_kDynamicAtlasList = [];
    internal readonly List<CompressedTextureKeyAtlas<string>> m_kDynamicAtlasList_Anim = [];
    readonly Dictionary<string, AtlasIdxGroup> m_kTexture_AtlasIdMap = [];
    TextureArray? textureArray;

    /// <summary>How many atlases animations may fill.</summary>
    internal int AnimationLayers => Math.Max(0, m_kConfig.textureArrayLayers - MAX_NORMAL_ATLAS_NUM);

    void InitAtlas() {
        AddTexAtlasHelper(m_kDynamicAtlasList);
        var format = Gpu.IsSoftware ? TextureFormat.Rgba8 : DynamicAtlasFormatConfig.GetRuntimeFormat();        // blocks take that driver ten times as long
        textureArray = new(Side, Side, Math.Max(m_kConfig.textureArrayLayers, 1), format) { Name = "Pictures of panels" };
        material?.SetTexture("_SpriteTex", textureArray);
    }

    internal void AddTexAtlasHelper(List<CompressedTextureKeyAtlas<string>> list) {
        var atlas = DynamicAtlasManager.Instance.CreateCompressedTexAtlas($"MeshUITextureAtlas_{DynamicAtlasCount++}");
        atlas.ClearWithTexture(kBGTexture);
        list.Add(atlas);
    }

    /// <summary>The place of a picture, which is packed when its name is new, or it is in another language. Without room for it the place is -1.</summary>
    internal AtlasIdxGroup SetImage(Texture texture, string name) {
        bool isKnown = m_kTexture_AtlasIdMap.TryGetValue(name, out var place);
        if (isKnown && place.texIdx < 0) return place;
        int most = Math.Min(m_kConfig.maxAtlasCount, Math.Min(MAX_NORMAL_ATLAS_NUM, m_kConfig.textureArrayLayers));
        int page = isKnown ? place.atlasIdx : m_kDynamicAtlasList.Count - 1, index = m_kDynamicAtlasList[page].Put(name, texture, out bool isDrawn);
        if (index < 0 && m_kDynamicAtlasList.Count < most) {
            AddTexAtlasHelper(m_kDynamicAtlasList);
            index = m_kDynamicAtlasList[++page].Put(name, texture, out isDrawn);
        } else if (index < 0) Log.Error($"HUD 常规业务动态图集已达上限 {most}");
        if (isDrawn) ShowAtlas(m_kDynamicAtlasList[page], page);
        return m_kTexture_AtlasIdMap[name] = new(page, index);
    }

    internal Rect? GetTextureRect(AtlasIdxGroup place) =>
        (uint)place.atlasIdx < (uint)m_kDynamicAtlasList.Count ? m_kDynamicAtlasList[place.atlasIdx].GetUvRect(place.texIdx) : null;

    /// <summary>Brings an atlas to its layer.</summary>
    internal void ShowAtlas(CompressedTextureKeyAtlas<string> atlas, int layer) {
        if (atlas.atlas.atlas is not { } texture) return;
        var plain = texture.Format == textureArray!.Format ? null : RenderTexture.Rent(Side, Side);
        if (plain != null) CommandList.Now.Blit(texture, plain);
        CommandList.Now.Copy(plain ?? (Texture)texture, new(0, 0, Side, Side), textureArray, 0, 0, targetLayer: layer);
        plain?.Return();
    }
}

/// <summary>Which atlas has a picture, and its cell there; -1: it has found no room.</summary>
readonly record struct AtlasIdxGroup(int atlasIdx, int texIdx);
