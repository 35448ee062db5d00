namespace Client.UI;

/// <summary>The name under which some templates know it.</summary>
public sealed class CDButtoner : UIButtonTool;
