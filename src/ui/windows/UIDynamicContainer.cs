namespace Client.UI;

/// <summary>A row or column of items that share its length.</summary>
public partial class UIDynamicContainer : FlexibleLayoutGroup;
