using Engine.UI;

namespace Client.UI;

/// <summary>A grid of equal cells that exist only while they are seen.</summary>
public partial class LoopGridLayoutGroup : GridLayout;
