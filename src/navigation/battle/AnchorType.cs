namespace RariDivorAvivad.Battle;

/// <summary>Where in its length an area has the cell that it was given.</summary>
public enum AnchorType { Top = 1, Bottom, Center }
