/*
 * Holds the two ends of a channel between a client and its server entity; both pass incoming
 * requests to their entity. The client's end can change its sender and entity at any time. The
 * server's end is entered in the manager under its session id on attaching and taken out on
 * detaching.
 */
namespace Kestrix.Common.Network;

/// <summary>The client's end of the channel to its server entity.</summary>
public sealed class ChannelCS(uint handleId, long id, int mode) : BaseChannel(id, mode, null, null, null) {
    BaseEntity? _entity;

    /// <summary>The manager's number for the channel.</summary>
    public uint HandleId { get; } = handleId;

    public void AttachConnection(IChannelMessageSender sender) => _messageSender = sender;

    /// <summary>
    /// The channel stays open, but what it sends without a sender goes nowhere.
    /// </summary>
    public void DetachConnection() => _messageSender = null;

    /// <summary>Whose methods the server calls.</summary>
    public void SetEntity(BaseEntity? entity) => _entity = entity;

    protected override void OnRequest(ChannelDataPack data, ChannelContext context) {
        // Without an entity the request is logged and dropped, and the caller gets no reply.
        if (_entity == null) Logging.Log.Error("ChannelCS.OnRequest: entity is not setup");
        else _entity.CallEntityRpcMethod(RpcKind.CHANNEL_CLIENT_STUB, data.MethodName ?? "", data.Parameters, context);
    }
}

/// <summary>The server's end of the channel to a client.</summary>
public sealed class ChannelSC(ChannelManager mgr, long id, int mode, BaseEntity entity) : BaseChannel(id, mode, null, null, null) {
    readonly ChannelManager _mgr = mgr;
    readonly BaseEntity _entity = entity;

    public void AttachConnection(byte[] sessionId, IChannelMessageSender sender) {
        (_sessionId, _messageSender) = (sessionId, sender);
        _mgr.AddChannelSC(sessionId, this);
    }

    public void DetachConnection() {
        // The manager finds the entry by the session id, so this has to come before the id is
        // cleared.
        if (_sessionId != null) _mgr.RemoveChannelSC(_sessionId);
        (_sessionId, _messageSender) = (null, null);
    }

    protected override void OnRequest(ChannelDataPack data, ChannelContext context) =>
        _entity.CallEntityRpcMethod(RpcKind.CHANNEL_CLIENT_ONLY, data.MethodName ?? "", data.Parameters, context);
}
