namespace TqSceneSpace;

/// <summary>What a layer checker wants next.</summary>
public enum EGridWalkLayerCheckResult {
    Continue = 0,
    Found = 1,
}
