namespace Kestrix.Rpc;

/// <summary>No sound peer sends this. Whoever handles a message lets it pass up to the channel, which closes.</summary>
public sealed class HostileMessageException(string message) : Exception(message) {
    /// <summary>Whether that is what lies behind an error. The serializer reports values that are nested too deeply in its own way.</summary>
    public static bool IsBehind(Exception? error) {
        for (; error != null; error = error.InnerException) {
            if (error is HostileMessageException or InsufficientExecutionStackException) return true;
        }
        return false;
    }
}
