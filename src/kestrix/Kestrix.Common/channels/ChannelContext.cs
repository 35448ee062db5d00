using Kestrix.Logging;

namespace Kestrix.Common.Network;

/// <summary>First argument of a method called over a channel: answers the call.</summary>
public sealed class ChannelContext(BaseChannel chan, ulong requestId) {
    readonly BaseChannel _channel = chan;
    readonly ulong _requestId = requestId;
    bool _isReplied;

    /// <summary>The caller wants no answer.</summary>
    public bool IsNotification => _requestId == 0;

    public void Reply(params object?[] args) {
        if (IsNotification) {
            Log.Error($"Replying to a request without a valid RequestId. stacktrace: {Environment.StackTrace}");
        } else if (_isReplied) {
            Log.Error($"Replying to a request (id:{_requestId}) is already replied. stacktrace: {Environment.StackTrace}");
        } else {
            _isReplied = true;
            _channel.SendResponse([_requestId, .. args]);
        }
    }
}
