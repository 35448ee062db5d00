namespace Client.Navigation;

/// <summary>What <see cref="PF_NavMeshTest"/> asks the navigation mesh.</summary>
public enum TestMode { IsPointValid, TryGetValidY, CalculatePath, GetNearestValidPos }
