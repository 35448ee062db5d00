using Kestrix.Common.Micro.Internal;
using MessagePack;

namespace Kestrix.Client;

public sealed partial class GameClient {
    /// <summary>Binds a caller to this connection of the micro-service gate.</summary>
    [MessagePackObject(keyAsPropertyName: true)]
    public sealed class ClientBindRequest {
        public string? Id;
        public byte[]? Auth;
        public int ClusterId;
    }

    [MessagePackObject(keyAsPropertyName: true)]
    public sealed class ClientUnbindRequest;
}

public sealed partial class LoginAgent {
    [MessagePackObject(keyAsPropertyName: true)]
    public sealed class VerifyWithSdkRequest {
        public string? Ticket;
    }

    [MessagePackObject(keyAsPropertyName: true)]
    public sealed class VerifyWithSdkResponse : MicroResponse {
        public byte[]? Token;
    }

    [MessagePackObject(keyAsPropertyName: true)]
    public sealed class VerifyWithoutSdkRequest {
        public string? Username;
    }

    [MessagePackObject(keyAsPropertyName: true)]
    public sealed class VerifyWithoutSdkResponse : MicroResponse {
        public byte[]? Token;
    }

    [MessagePackObject(keyAsPropertyName: true)]
    public sealed class GetServerInfosRequest {
        public int From;
        public int To;
        public string?[]? Fields;
    }

    [MessagePackObject(keyAsPropertyName: true)]
    public sealed class GetServerInfosResponse : MicroResponse {
        public int Total;
        public int From;
        public int To;
        public ServerInfo[]? Servers;
    }

    /// <summary>One cluster of game servers, with the addresses of its gates.</summary>
    [MessagePackObject(keyAsPropertyName: true)]
    public sealed class ServerInfo {
        public int ClusterId;
        public string? ClusterName;
        public string? Status;
        public string[]? Addrs;
        public Dictionary<string, object>? Custom;
        public ulong StartTime;
        public string? ClusterUrl;
        public string? Desc;

        public override string ToString() => (ClusterName == null ? "" : ClusterName + ": ") + string.Join(", ", Addrs ?? []);
    }
}
