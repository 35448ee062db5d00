namespace Client.Navigation;

/// <summary>What a request for a way does next.</summary>
public enum PathFindStateEnum {
    None, IsWaitStartAndEndBlockLoaded, IsWaitWayPointFind, IsWaitAllMapBlockLoaded, IsWaitFindPath,
    FinishedWithSuccess, FinishedWithError, IsWaitArriveNextWayPoint, StartLoadNextWayPointBlock
}
