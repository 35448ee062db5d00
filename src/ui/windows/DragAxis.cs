namespace Client.UI;

/// <summary>A row or a column.</summary>
public enum DragAxis { X, Y }
