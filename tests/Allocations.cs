/// <summary>For tests of code that must not make new objects.</summary>
static class Allocations {
    /// <summary>Managed bytes of a call in its best round: a pool may still grow in the first ones, and the compiler may come in between.</summary>
    public static long LeastAllocated(Action work) {
        long least = long.MaxValue;
        for (int round = 0; round < 5 && least > 0; round++) {
            long before = GC.GetAllocatedBytesForCurrentThread();
            work();
            least = Math.Min(least, GC.GetAllocatedBytesForCurrentThread() - before);
        }
        return least;
    }
}
