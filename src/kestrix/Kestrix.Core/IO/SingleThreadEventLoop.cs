namespace Kestrix.Core.IO;

public sealed class SingleThreadEventLoop : SingleThreadEventExecutor {
    static readonly TimeSpan DefaultBreakoutInterval = TimeSpan.FromMilliseconds(100);

    public SingleThreadEventLoop(string? name) : this(name, DefaultBreakoutInterval) { }

    /// <summary>The interval is the longest stretch of work before the loop looks whether it shall end.</summary>
    public SingleThreadEventLoop(string? name, TimeSpan breakoutInterval) : base(name, breakoutInterval) { }
}
