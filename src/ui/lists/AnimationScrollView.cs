using Engine.Scenes;

namespace Client.UI;

/// <summary>A carousel whose cells move with the scroll position.</summary>
public partial class AnimationScrollView : Component;
