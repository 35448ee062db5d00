namespace Client.Content;

/// <summary>What can wait in an <see cref="AssetPriorityPool{T}"/>. Its priority stays the same as long as it waits.</summary>
public class FastPriorityQueueNode {
    public int Priority { get; set; }
    public int QueueIndex { get; set; } = -1;
    public long InsertionIndex { get; set; }
}
