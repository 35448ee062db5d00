using Engine;
using Engine.Assets;
using Engine.Maths;

namespace Client.Content;

/// <summary>Curves that the scripts use by number.</summary>
public sealed partial class CU_AnimationCurvePoolsAsset : Asset {
    [Stored] public List<Curve> kAnimationCurve = [];
}
