using Kestrix.Common.Micro.Internal;
using MessagePack;

namespace Kestrix.Common;

[MessagePackObject(keyAsPropertyName: true)]
public sealed class LoginQueueRequest {
    public string? Username;
    public long ClusterId;
}

[MessagePackObject(keyAsPropertyName: true)]
public sealed class LoginQueueResponse : MicroResponse {
    public long Sequence;
    public long Total;
    public long Waiting;
}

[MessagePackObject(keyAsPropertyName: true)]
public sealed class LogoutQueueRequest {
    public string? Username;
    public long ClusterId;
    public bool IsOnline;
}

[MessagePackObject(keyAsPropertyName: true)]
public sealed class LogoutQueueResponse : MicroResponse;

[MessagePackObject(keyAsPropertyName: true)]
public sealed class QueryQueueRequest {
    public string? Username;
    public long ClusterId;
}

[MessagePackObject(keyAsPropertyName: true)]
public sealed class QueryQueueResponse : MicroResponse {
    public long Sequence;
    public long Total;
    public long Waiting;
}

[MessagePackObject(keyAsPropertyName: true)]
public sealed class SyncQueueRequest {
    public string? GameId;
    public long ClusterId;
    public long OnlineNum;
}

[MessagePackObject(keyAsPropertyName: true)]
public sealed class SyncQueueResponse : MicroResponse;
