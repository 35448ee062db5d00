namespace Client.Stage;

/// <summary>How a ramp leads through its points.</summary>
public enum CurveType { Linear, CatmullRom }
