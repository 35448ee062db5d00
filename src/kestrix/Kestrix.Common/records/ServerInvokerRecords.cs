using MessagePack;

namespace Kestrix.Common.Micro;

public sealed partial class ServerMicroInvoker {
    [MessagePackObject]
    public sealed class ServerBindRequest {
        [Key(0)] public string? GameId;
        [Key(1)] public int ClusterId;
    }

    [MessagePackObject(keyAsPropertyName: true)]
    public sealed class ServerUnbindRequest;

    [MessagePackObject(keyAsPropertyName: true)]
    public sealed class GetAuthRequest {
        public string? Id;
    }

    [MessagePackObject(keyAsPropertyName: true)]
    public sealed class GetAuthResponse : Internal.MicroResponse {
        public byte[]? Auth;
    }
}
