namespace RariDivorAvivad.Battle;

/// <summary>The form of an area.</summary>
public enum SelectorType { Quad = 1, Rect, Circle }
