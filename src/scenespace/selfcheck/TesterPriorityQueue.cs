/*
 * Checks that the queue hands out the lowest priority first, can be used again after Clear, and
 * then allocates nothing. The groups up to the allocation check build on one another: the speed
 * group leaves a queue that is empty but has already held all its nodes, and the allocation group
 * fills that same queue. Times are only logged, never asserted.
 */
using System.Diagnostics;

namespace TqSceneSpace;

internal sealed class TesterPriorityQueue : TesterBase {
    public override void DoTest() {
        Group("order");
        PriorityQueue<int, int> queue = new();
        foreach (int element in (ReadOnlySpan<int>)[5, 3, 7, 1, 9]) queue.Enqueue(element, element * 10);
        AreEqual(5, queue.Count, "Count");
        foreach (int element in (ReadOnlySpan<int>)[1, 3, 5, 7, 9]) AreEqual(element, queue.Dequeue(), $"element {element}");
        queue.Enqueue(1, 1);
        queue.Clear();
        AreEqual(0, queue.Count, "Count after Clear");

        Group("speed");
        const int nodeCount = 100000;
        queue = new PriorityQueue<int, int>(1024);
        // The fixed seed gives the same priorities on each run of the same runtime.
        Random random = new(1);
        Stopwatch stopwatch = Stopwatch.StartNew();
        for (int i = 0; i < nodeCount; i++) queue.Enqueue(i, random.Next());
        AreEqual(nodeCount, queue.Count, "Count of a full queue");
        // IsSorted empties the queue, so this line is also the "out" half of the measured time.
        IsTrue(IsSorted(queue), "order of a full queue");
        SpaceLog.Info($"[Test] {nodeCount} nodes in and out: {stopwatch.ElapsedMilliseconds} ms");

        Group("allocation");
        long least = long.MaxValue;                     // now and then the runtime needs some on the same thread
        // Stops at the first attempt without allocation and otherwise keeps the least of five.
        for (int attempt = 0; attempt < 5 && least > 0; attempt++) {
            long before = GC.GetAllocatedBytesForCurrentThread();
            // Half the earlier number of nodes, so no new room is needed. Priorities fall, so each
            // node goes ahead of those before it.
            for (int i = 0; i < nodeCount / 2; i++) queue.Enqueue(i, nodeCount - i);
            queue.Clear();
            least = Math.Min(least, GC.GetAllocatedBytesForCurrentThread() - before);
        }
        AreEqual(0, (int)least, "bytes allocated by a queue used again");

        Group("searches");
        PriorityQueue<SimpleWalkPos, int> openSet = new();
        for (int search = 0; search < 100; search++) {
            openSet.Clear();
            for (int i = 0; i < 1000; i++) openSet.Enqueue(new SimpleWalkPos(i % 100, i / 100, 10000), random.Next(5000));
            // Asserts only on failure, which spares the log a hundred passes.
            if (!IsSorted(openSet)) IsTrue(false, $"order of search {search}");
        }
        IsTrue(openSet.Count == 0, "100 searches");
    }

    /// <summary>
    /// Takes the nodes out as it goes: true leaves the queue empty, false leaves the rest in it.
    /// Equal priorities count as sorted, and so does an empty queue.
    /// </summary>
    private static bool IsSorted<T>(PriorityQueue<T, int> queue) {
        int last = int.MinValue;
        while (queue.Count > 0) {
            int priority = queue.DequeueWithPriority().Priority;
            if (priority < last) return false;
            last = priority;
        }
        return true;
    }
}
