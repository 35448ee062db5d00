using Engine.Scenes;

namespace UIAnimation;

/// <summary>Moves one property of an element from one value to another.</summary>
public partial class UIAnimator : Component;
