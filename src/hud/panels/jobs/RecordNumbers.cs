namespace HUDUber;

/// <summary>Hands out the numbers of records: those that came back, the oldest first, then new ones.</summary>
sealed class RecordNumbers(int room) {
    readonly Queue<int> released = new(room);

    /// <summary>The next new one.</summary>
    public int Next { get; private set; }
    public int Waiting => released.Count;
    public bool IsEmpty => Next == room && released.Count == 0;

    /// <summary>-1: all are in use.</summary>
    public int Take() => released.TryDequeue(out int number) ? number : Next < room ? Next++ : -1;

    public void Release(int number) { if (number >= 0) released.Enqueue(number); }
}
