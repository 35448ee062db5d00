namespace Vexmoor.Base;

/// <summary>Who uses a buffer or a native block.</summary>
public enum MemoryTag {
    Unknown, WayPointMap, MapBlock, DynamicMap, Resource, LoadBytes, VFS, FileHandle, AStar, JobWorker, Network
}
