namespace RariDivorAvivad.Battle;

/// <summary>The eight ways from a cell to the next one, clockwise; odd ones are straight.</summary>
public enum Direction { Bottom = 1, BottomLeft, Left, TopLeft, Top, TopRight, Right, BottomRight }
