using Engine;
using Engine.Assets;
using Engine.Maths;

namespace Client.Content;

/// <summary>Curves that the rules of battle use by name.</summary>
public sealed partial class UT_BattleCurvePoolAsset : Asset {
    [Stored] public List<string>? kKeys;
    [Stored] public List<Curve>? kCurves;

    /// <summary>The place of each name; none when names and curves do not fit together.</summary>
    public Dictionary<string, int>? BuildIdxMap() {
        if (kKeys == null || kCurves == null || kKeys.Count != kCurves.Count) return null;
        var map = new Dictionary<string, int>(kKeys.Count);
        for (int i = 0; i < kKeys.Count; i++) map.Add(kKeys[i], i);
        return map;
    }
}
