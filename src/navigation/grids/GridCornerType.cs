namespace Client.Navigation;

/// <summary>Which two sides of a walkable cell are blocked: top is z + 1, right is x + 1.</summary>
public enum GridCornerType { None, TopLeft, TopRight, BottomRight, BottomLeft, AdjacentToWall }
