using Engine.Scenes;

namespace Client.UI;

/// <summary>Leads to a page.</summary>
public partial class UIPageTab : Component;
