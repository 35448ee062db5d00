using Engine.UI;

namespace Client.UI;

/// <summary>A row that can become a column while it is shown.</summary>
public partial class FlexibleLayoutGroup : LineLayout;
