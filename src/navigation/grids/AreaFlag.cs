namespace Client.Navigation;

/// <summary>What kind of ground a cell has.</summary>
[Flags]
public enum AreaFlag { None = 1, Walkable = 2, Water = 4, SnipAble = 8 }
