namespace Engine.Jobs;

/// <summary>Stands for a scheduled job. The default one is done.</summary>
public readonly unsafe struct JobHandle {
    internal readonly JobNode* Node;
    internal readonly uint Version;

    internal JobHandle(JobNode* node, uint version) {
        Node = node;
        Version = version;
    }

    /// <summary>True when the job has ended, with everything that it wrote visible.</summary>
    public bool IsDone => Node == null || Node->VersionNow != Version;

    /// <summary>Comes back when the job has ended, and helps with the work until then. Any number of times.</summary>
    public void Wait() { if (!IsDone) Workers.Wait(this); }
}
