namespace TqSceneSpace;

/// <summary>
/// The working sets of one path search. They are kept from search to search, so that only the first one allocates.
/// </summary>
internal sealed class FindPathContext {
    public static readonly FindPathContext MainThreadContext = new();

    /// <summary>The cost of each height value climbed or descended between neighbours.</summary>
    public const float ParamTentativeMultiplyHeight = 0.0001f;

    /// <summary>The weight of the estimate of the way that remains.</summary>
    public const float ParamMultiplyH = 1.001f;

    /// <summary>
    /// Reached nodes that wait to be expanded, as indices of the table. One that found a better way is queued again;
    /// its older entry comes out later, when the node is closed.
    /// </summary>
    public readonly PriorityQueue<int, float> OpenSet = new();

    /// <summary>Every node reached, with its best way from the start.</summary>
    public readonly SearchNodeTable Nodes = new();

    [ThreadStatic]
    private static FindPathContext? ms_kSpare;

    private bool m_bRunning;

    /// <summary>Makes room for a search of that many nodes; the sets still grow beyond it.</summary>
    public void EnsureCapacity(int capacity) {
        capacity = Math.Clamp(capacity, 0, PriorityQueue<int, float>.MAX_CAPACITY);
        OpenSet.EnsureCapacity(capacity);
        Nodes.EnsureCapacity(capacity);
    }

    public void BeginUse() {
        if (m_bRunning) {
            throw new InvalidOperationException(
                "FindPathContext re-entrancy detected! A pathfinding operation is already using this context.");
        }
        m_bRunning = true;
    }

    public void EndUse() => m_bRunning = false;

    public void Clear() {
        EndUse();
        OpenSet.Clear();
        Nodes.Clear();
    }

    /// <summary>Holds a context for the length of a search, and leaves it free and empty however the search ends.</summary>
    public readonly struct Guard : IDisposable {
        public Guard(FindPathContext context) {
            Context = context;
            context.BeginUse();
        }

        public FindPathContext Context { get; }

        /// <summary>Holds the shared context on the main thread, elsewhere one of the thread's own.</summary>
        public static Guard Take() {
            if (SpaceCommon.IsMainThread()) return new Guard(MainThreadContext);
            FindPathContext context = ms_kSpare ?? new FindPathContext();
            ms_kSpare = null;
            return new Guard(context);
        }

        public void Dispose() {
            Context.Clear();
            if (Context != MainThreadContext) ms_kSpare = Context;
        }
    }
}
