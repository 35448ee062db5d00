using Engine.Scenes;

namespace Client.UI;

/// <summary>The head of a table.</summary>
public partial class UITableHeader : Component;
