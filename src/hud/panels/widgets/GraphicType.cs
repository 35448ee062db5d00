namespace HUDUber;

/// <summary>The kinds of nodes that a panel is made of.</summary>
public enum GraphicType { Text, Image, Panel, Layout }
