namespace Client.Navigation;

/// <summary>What came of a step of a request for a way.</summary>
public enum PathFindErrorEnum {
    Success, CantFindStartPt, CantFindEndPt, CantFindWayPointData, CantFindPath, UpdateTimesExpired,
    CantFindWayPointInPathFind, CantFindNextPt, CantCalcNextLoadMapBlocks,
    /// <summary>It goes on with the next step.</summary>
    WaitNextUpdate = 100
}
