using Engine;
using Engine.Assets;
using Engine.Maths;

namespace Client.Stage;

/// <summary>The bright rim of one material.</summary>
[Stored]
public sealed partial class FresnelParam {
    public Colour m_kColor = Colour.White;
    public float m_fOffset, m_fScale;
    /// <summary>The material stays as it is.</summary>
    public bool m_bDeactive;
}

/// <summary>The rim of a whole figure: an entry for each of its materials.</summary>
[Stored]
public sealed partial class FresnelParamGroup {
    public List<FresnelParam> m_kFresnelParamList = [];
    public int m_iID;
    public string m_sName = "";
}

/// <summary>All rims of the game, by number.</summary>
public sealed partial class RD_RenderFresnelPoolAsset : Asset {
    [Stored] public List<int> kKeys = [];
    [Stored] public List<FresnelParamGroup> kFresnelParamGroup = [];

    /// <summary>None when the two lists don't fit each other.</summary>
    public Dictionary<int, FresnelParamGroup>? BuildMap() {
        if (kKeys == null || kFresnelParamGroup == null || kKeys.Count != kFresnelParamGroup.Count) return null;
        var map = new Dictionary<int, FresnelParamGroup>();
        for (int i = 0; i < kKeys.Count; i++) map.Add(kKeys[i], kFresnelParamGroup[i]);
        return map;
    }
}
