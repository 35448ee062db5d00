using Engine.Scenes;

namespace Client.UI;

/// <summary>Says which parts of a panel hide what lies behind them.</summary>
public partial class UIBlock : Component;
