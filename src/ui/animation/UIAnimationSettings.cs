using Engine;
using Engine.Assets;

namespace UIAnimation;

/// <summary>Which kinds of entries take part when a trigger plays.</summary>
public sealed partial class UIAnimationSettings : Asset {
    static UIAnimationSettings? _instance;

    [Stored] public bool isEventContain, isUIAnimContain = true, isFxObjectContain = true;
    [Stored] public bool isEngineAnimContain, isSpineContain, isWwiseContain, isIUIAnimContain;

    /// <summary>That of the game; without one only animators and effects take part.</summary>
    public static UIAnimationSettings Instance => _instance.Alive() ? _instance : _instance = BuiltIn<UIAnimationSettings>("UIAnimationSettings") ?? new();
}
