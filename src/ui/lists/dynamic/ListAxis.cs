namespace Client.UI;

/// <summary>The way in which the rows of a dynamic list follow each other.</summary>
public enum ListAxis { Horizontal, Vertical }
