using Engine.Scenes;

namespace Client.UI;

/// <summary>Marks the tab of a page, for scripts.</summary>
public sealed class UIPageTab : Component;
