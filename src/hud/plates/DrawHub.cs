global using DrawCellParallelHub = Client.Hud.DrawHub<Client.Hud.DrawCellParallel>;
global using DrawWordParallelHub = Client.Hud.DrawHub<Client.Hud.DrawWordParallel>;

using Engine.Jobs;
using Engine.Native;

namespace Client.Hud;

/// <summary>What one helper has to draw in a frame.</summary>
public interface IDrawJob {
    /// <summary>How many cells it has.</summary>
    int Count { get; }
    void Execute(int index);
}

/// <summary>The work of several helpers as one job, with an item for each cell.</summary>
public unsafe struct DrawHub<TJob> : IItemJob, IDisposable where TJob : unmanaged, IDrawJob {
    NativeArray<TJob> m_kDrawCellParallels;
    NativeArray<int> m_kOffset;                         // where the items of each end

    public int m_iExecuteCount { get; private set; }
    public int m_iJobsCount { get; private set; }

    /// <summary>Empties it, with room for so many helpers.</summary>
    public void Init(int capacity) {
        if (m_kOffset.Length < capacity) {
            Dispose();
            (m_kDrawCellParallels, m_kOffset) = (new(capacity), new(capacity));
        }
        (m_iExecuteCount, m_iJobsCount) = (0, 0);
    }

    public void AddJob(in TJob job) {
        m_kDrawCellParallels[m_iJobsCount] = job;
        m_iExecuteCount += job.Count;
        m_kOffset[m_iJobsCount++] = m_iExecuteCount;
    }

    public readonly void Run(int index) {
        int job = 0;
        while (index >= m_kOffset.Pointer[job]) job++;
        m_kDrawCellParallels.Pointer[job].Execute(job > 0 ? index - m_kOffset.Pointer[job - 1] : index);
    }

    public void Dispose() {
        m_kDrawCellParallels.Dispose();
        m_kOffset.Dispose();
    }
}
