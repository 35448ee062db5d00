namespace TqSceneSpace;

/// <summary>Why a route over the waypoints, or its last stretch, failed.</summary>
public enum PathFindErrorCode {
    None = 0,
    StartWayPointNotFound = 1,
    EndWayPointNotFound = 2,
    NoWayPointAndDirectPathFailed = 3,
    WayPointNetUnreachableAndDirectPathFailed = 4,
    InvalidWayPointIndexRange = 5,
    SegmentPathFindFailed = 6,
}
