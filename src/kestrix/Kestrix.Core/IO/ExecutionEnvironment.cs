using System.Diagnostics.CodeAnalysis;

namespace Kestrix.Core.IO;

/// <summary>Tells code on a loop thread which loop it runs on.</summary>
public static class ExecutionEnvironment {
    [ThreadStatic] static IEventExecutor? currentExecutor;

    internal static void SetCurrentExecutor(IEventExecutor? executor) => currentExecutor = executor;

    public static bool TryGetCurrentExecutor([NotNullWhen(true)] out IEventExecutor? executor) {
        executor = currentExecutor;
        return executor != null;
    }
}
