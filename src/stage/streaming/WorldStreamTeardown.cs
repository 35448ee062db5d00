namespace Client.Stage;

/// <summary>Takes the world apart step by step: one that fails is told, and never keeps the rest.</summary>
public static class WorldStreamTeardown {
    /// <summary>The number of failures: 0 or 1.</summary>
    public static int Step(Action action, string where, string what) {
        try {
            action();
            return 0;
        } catch (Exception e) {
            StreamingLog.Log($"[WorldStream] teardown step '{what}' failed ({where}): {e}", LogLevel.Error);
            return 1;
        }
    }
}
