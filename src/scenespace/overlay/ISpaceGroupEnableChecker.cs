namespace TqSceneSpace;

/// <summary>Decides whether a group applies to a walker; there may be no walker.</summary>
public interface ISpaceGroupEnableChecker {
    bool CheckGroupEnable(object? obj, SceneSpaceDynamicGroup group);
}
