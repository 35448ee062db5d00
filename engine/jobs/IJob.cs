namespace Engine.Jobs;

/// <summary>Work for another thread: a record of plain values, pointers and native containers. It is copied when it is scheduled.</summary>
public interface IJob {
    /// <summary>Does the work.</summary>
    void Run();
}

/// <summary>Work on many items, several of them at the same time.</summary>
public interface IItemJob {
    /// <summary>Does the work for one item.</summary>
    void Run(int index);
}
