using Engine.UI;

namespace Client.UI;

/// <summary>Gives a copy of itself to the pointer that pulls on it.</summary>
public partial class UIDragButton : Button;
