namespace Engine.Jobs;

/// <summary>A place for one scheduled job. Places are used again and never given back, so that old handles can always ask.</summary>
unsafe struct JobNode {
    public const int Room = 23 * sizeof(long);          // larger job records get a block of their own
    public const int Closed = int.MaxValue;             // no item to take: the job waits for another one, or is done

    // Version in the upper half, the first item that nobody has taken in the lower. Whoever exchanges
    // it takes items of exactly this job, and knows that what it read of the place before was right.
    public long Cursor;
    public int Count, Batch;
    public delegate*<void*, int, int, void> Code;
    public void* Data;
    public JobHandle After;
    public JobNode* FirstFollower, LastFollower;        // jobs that wait for this one
    public JobNode* Next;                               // among followers, or among free places
    fixed long apart[7];                                // two cache lines: one to take items, one to count them
    public long Left;                                   // items that are not finished
    public fixed long Record[Room / sizeof(long)];

    public readonly uint VersionNow => (uint)(Volatile.Read(in Cursor) >> 32);

    public static long At(uint version, int item) => (long)version << 32 | (uint)item;
}
