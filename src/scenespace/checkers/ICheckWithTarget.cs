namespace TqSceneSpace;

/// <summary>Tells whether a position counts as arrival at a target.</summary>
public interface ICheckWithTarget {
    bool CheckPosWithTarget(SimpleWalkPos pos, SimpleWalkPos target);
}
