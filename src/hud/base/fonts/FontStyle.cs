namespace HUD.Font;

/// <summary>How the letters of a HUD text are changed.</summary>
public enum FontStyle { Normal, Bold, Italic, BoldAndItalic }
