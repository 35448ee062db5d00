/*
 * Picks a font out of a font list by its name and makes the mesh that draws with that font's
 * material. It also borrows a linked list of texts from a pool, which OnRelease gives back.
 */
using Engine;
using Engine.Assets;
using Engine.Scenes;
using HUD.Font;

namespace Client.Hud;

/// <summary>The texts of one kind: their font, and the mesh that shows them.</summary>
public sealed class MHUDTextMesh {
    public MMeshGraphic? m_kMeshGraphic;
    MNameToFontList? m_kNameToFontData;
    MNameToFont? m_kNameToFont;
    MDoublyList<MTextData>? m_kDataLinkedList;

    public MHUDTextMesh(Transform parent, Asset? configData, EFontName fontNameType, string name, int deepZ, int layerID, int bufferNum) {
        if (configData == null) {
            Log.Error($"HUD {name} , configData is null");
            return;
        }
        m_kNameToFontData = configData as MNameToFontList;
        m_kNameToFont = m_kNameToFontData?.GetData(fontNameType);
        // A missing font is only logged: the mesh is still made, with a null material.
        if (m_kFont == null) Log.Error($"HUD {name}: \"{configData.Name}\" has no font {fontNameType}");
        m_kMeshGraphic = new(parent, name, m_kFont?.FontMaterial, deepZ, layerID);
        m_kDataLinkedList = MActionObjectPool<MDoublyList<MTextData>>.Get();
    }

    public BaseFont? m_kFont => m_kNameToFont?.font;

    public void OnRelease() {
        m_kMeshGraphic?.OnRelease();
        // The field is cleared below, so a second call can't give the same list back twice.
        if (m_kDataLinkedList != null) MActionObjectPool<MDoublyList<MTextData>>.Release(m_kDataLinkedList);
        (m_kMeshGraphic, m_kDataLinkedList, m_kNameToFontData, m_kNameToFont) = (null, null, null, null);
    }
}
