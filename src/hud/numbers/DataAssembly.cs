using Engine;
using Engine.Assets;
using Engine.Graphics;
using Engine.Scenes;

namespace Client.Hud;

/// <summary>All data of the HUD: styles of words and texts, tables of sprites, materials of the maps.</summary>
public sealed partial class DataAssembly : Component {
    /// <summary>Any sprite of the atlas that combat words take their letters from.</summary>
    [Stored] public Sprite? sprite;
    /// <summary>What combat words are drawn with.</summary>
    [Stored] public Material? mat;
    [Stored] public HUDWordMiscData? miscData;
    [Stored] public TextConfigAssembly? m_kHUDTextConfigAssembly;
    [Stored] public Asset? m_kMapConfigData;
    [Stored] public Material? m_kMapSpriteMeshMaterial, m_kMapBgMeshMaterial;
    [Stored] public List<Asset?> m_kHUDMeshConfigDataList = [];
    [Stored] public HUDConfigScriptObject? m_kHUDConfig;
    [Stored] public JumpWordTypeData[]? kJumpWordTypeDataList;
    internal Dictionary<int, DataCell>? m_kWordStyleIdToDatas;
    NamedAssets? m_kHUDMeshConfigDataDictionary;

    /// <summary>The style of a key, which is its number × 100 + its type.</summary>
    public DataCell? GetDataByType(int id) {
        if (m_kWordStyleIdToDatas == null) InitDictTypeToData();
        if (m_kWordStyleIdToDatas!.TryGetValue(id, out var data)) return data;
        Log.Error($"JumpWord Not Found: WordStyleId: {id}");
        return null;
    }

    /// <summary>Reads the styles anew.</summary>
    public void InitDictTypeToData() {
        m_kWordStyleIdToDatas = [];
        foreach (var type in kJumpWordTypeDataList ?? [])
            foreach (var style in type.datas ?? [])
                if (style.data.Alive() && !m_kWordStyleIdToDatas.TryAdd(style.id * 100 + type.type, style.data))
                    Log.Error($"Two styles of combat words have the number {style.id} of type {type.type}: the first one counts");
    }

    /// <summary>A table by the name of its file.</summary>
    public Asset? GetHUDMeshConfigData(string fileName) => (m_kHUDMeshConfigDataDictionary ??= new(m_kHUDMeshConfigDataList)).Find(fileName);
}

/// <summary>The styles of one type of words.</summary>
[Stored]
public sealed partial class JumpWordTypeData { public int type; public string typeName = ""; public JumpWordStyleData[]? datas; }

[Stored]
public sealed partial class JumpWordStyleData { public int id; public DataCell? data; }

[Stored]
public sealed partial class HUDWordMiscData { public int[]? poolSize; }
