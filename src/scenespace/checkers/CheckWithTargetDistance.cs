namespace TqSceneSpace;

/// <summary>A position has arrived when it is near enough to the target; a limit of 0 or less is off.</summary>
public sealed class CheckWithTargetDistance : ICheckWithTarget {
    public static readonly CheckWithTargetDistance ms_Instance = new();

    public float ReachDistance;
    public float ReachHeightDiff;

    public static CheckWithTargetDistance Get(float reachDistance, float reachHeightDiff = 0) {
        ms_Instance.ReachDistance = reachDistance;
        ms_Instance.ReachHeightDiff = reachHeightDiff;
        return ms_Instance;
    }

    public bool CheckPosWithTarget(SimpleWalkPos pos, SimpleWalkPos target) {
        SpacePosition distance = pos.Center - target.Center;
        if (ReachDistance > 0 && distance.Length2D > ReachDistance) return false;
        return !(ReachHeightDiff > 0 && distance.AbsHeight > ReachHeightDiff);
    }
}
