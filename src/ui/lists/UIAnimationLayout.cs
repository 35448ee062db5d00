using Engine.Scenes;

namespace UIAnimation;

/// <summary>Shows notices one after another and lets them leave.</summary>
public partial class UIAnimationLayout : Component;
