namespace Client.UI;

/// <summary>The corner of a window that it is resized by.</summary>
public enum StretchCorner { RightBottom, LeftBottom, LeftTop, RightTop }
