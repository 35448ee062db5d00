using Engine.UI;

namespace Client.UI;

/// <summary>Turns what pointers do to a control into events for scripts.</summary>
public partial class ClickEvent : Selectable;
