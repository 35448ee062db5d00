namespace Kestrix.Tests.Runtime;

/// <summary>For tests that must stay on their thread, since it is the framework's main thread.</summary>
static class Blocking {
    public static bool Ends(this Task task, int milliseconds = 10_000) => task.Wait(milliseconds);

    public static void OnOtherThread(Action work) => OnOtherThread(() => {
        work();
        return true;
    });

    public static T OnOtherThread<T>(Func<T> work) {
        T? result = default;
        var thread = new Thread(() => result = work());
        thread.Start();
        thread.Join();
        return result!;
    }
}
