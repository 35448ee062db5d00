using Kestrix.Common.Micro;

namespace Kestrix.ClientForEngine;

/// <summary>How connections are made.</summary>
public enum NetworkProviderType {
    /// <summary>TCP.</summary>
    Default,

    /// <summary>KCP, a reliable protocol over UDP.</summary>
    KcpDefault,
}

public enum GateConnectFailedReason {
    MicroServiceConnectFailed,
    VerifyFailed,
    GateGetListFailed,
    GateConnectFailed,
    Timeout,
    ClusterShutdown,
}

public enum MicroServiceConnectFailedReason {
    Failed,
    NetworkError,
}

public enum NetworkStatus {
    Success,
    Failed,
    ConnectFailed,
}

/// <summary>A typed game message. Copy what you want to keep of it.</summary>
public delegate void OnGameMsgReceived(uint msgId, ReadOnlyMemory<byte> memory);

/// <summary>A push of a micro service; the parameters are one MessagePack array.</summary>
public delegate void OnMicroServiceMsgReceived(OnPushContext ctx, string method, ReadOnlyMemory<byte> parameters);

public delegate void OnLoginQueueNotify(long queueNo, long totalQueNum, long remaingWaitTime);

/// <summary>Whether the player has been verified, with the login token.</summary>
public delegate void OnVerify(bool success, byte[]? token);
