namespace Client.Hud;

/// <summary>Which words lie in front of others, and stay when there are too many.</summary>
public enum EPriorityType { Low, Middle, High, ENum }

/// <summary>On which side of a text an icon stands.</summary>
public enum IconPosition { Left, Right }
