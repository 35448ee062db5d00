/*
 * Insert sorts short runs in place, then Run merges neighbouring runs of doubling size, back and
 * forth between the array and a spare block. Comparisons only choose which item goes next. Indices
 * alone bound the loops, so a contradictory order loses no item.
 */
namespace Engine.Jobs;

/// <summary>Sorts by merging, which is stable and ends well with any order, also with one that contradicts itself.</summary>
unsafe struct SortJob<T>(NativeArray<int> items, T order) : IJob where T : unmanaged, IComparer<int> {
    const int FirstRun = 16;                            // so many are sorted by insertion first

    public void Run() {
        int count = items.Length;
        int* from = items.Pointer;
        for (int start = 0; start < count; start += FirstRun) Insert(from + start, Math.Min(FirstRun, count - start));
        if (count <= FirstRun) return;

        int* spare = (int*)NativeHeap.Allocate(count * (nint)sizeof(int), clear: false), to = spare;
        try {
            // Long, since doubled sizes and ends can pass the int range.
            for (long size = FirstRun; size < count; size *= 2) {
                for (long left = 0, end; left < count; left = end) {        // two sorted parts become one
                    long middle = Math.Min(left + size, count), right = middle, at = left;
                    end = Math.Min(left + size * 2, count);
                    // Parts already in order, or a left part without a partner, are just copied
                    // below. On a tie the left item goes first, which keeps the sort stable.
                    if (middle < end && order.Compare(from[middle - 1], from[middle]) > 0)
                        while (left < middle && right < end) to[at++] = order.Compare(from[left], from[right]) <= 0 ? from[left++] : from[right++];
                    while (left < middle) to[at++] = from[left++];
                    while (right < end) to[at++] = from[right++];
                }
                int* sorted = to;
                to = from;
                from = sorted;
            }
            // An odd number of passes ends in the spare block: 20 items take one and are copied
            // back, 40 take two and aren't.
            if (from == spare) new Span<int>(from, count).CopyTo(items.Span);
        } finally { NativeHeap.Free(spare); }
    }

    void Insert(int* run, int count) {
        for (int i = 1; i < count; i++) {
            int item = run[i], at = i;
            // Stops at equal items, so they keep their order.
            for (; at > 0 && order.Compare(run[at - 1], item) > 0; at--) run[at] = run[at - 1];
            run[at] = item;
        }
    }
}
