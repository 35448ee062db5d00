/*
 * Serves as a base for the clients of tests. Its identity consists of empty values, and its calls
 * throw, so a host that uses one a test didn't provide for is noticed. A derived client overrides
 * the virtual members that its test needs.
 */
using Kestrix.Common;
using Kestrix.Common.Network;
using Kestrix.GameHost;
using Kestrix.Protocol;

namespace GameHost.Tests;

/// <summary>A client that only speaks.</summary>
class TestClient : IClientProxy {
    public IAvatarEntity? Owner { get; set; }
    public string Ip => "";
    public int Port => 0;
    public string SessionId => "";
    public string GateId => "";
    /// <summary>
    /// Throws on mere reading, unlike the identity above, so a client whose host asks for the
    /// handler has to override it.
    /// </summary>
    public virtual IGateHandler GateHandler => throw new NotSupportedException();
    public virtual ByteString BinarySessionId => ByteString.Empty;
    public virtual void Call<TArguments>(string name, TArguments arguments) where TArguments : struct, IRpcArguments => throw new NotSupportedException();
    /// <summary>
    /// Calls without virtual can't be overridden, so they throw in a derived client too.
    /// </summary>
    public void CallRpcMessage(uint msgId, ReadOnlySpan<byte> msg) => throw new NotSupportedException();
    public void LoseConnection() => throw new NotSupportedException();
    /// <summary>
    /// The properties come as a span, which can't be kept in a field or a lambda; an override that
    /// records them has to copy them.
    /// </summary>
    public virtual void CreateChannelEntity(string typeName, string entityId, ReadOnlySpan<byte> properties, ByteString reconnectInfo, ChannelSC channel) =>
        throw new NotSupportedException();
    public virtual void CreateClientEntity(string typeName, string entityId, ReadOnlySpan<byte> properties) => throw new NotSupportedException();
    public void NotifyClientBindAvatar(string username, LoginInfo loginInfo) => throw new NotSupportedException();
    public void NotifyClientBindAccount(string username, LoginInfo loginInfo) => throw new NotSupportedException();
    public void NotifyClientBindSoul(SoulInfo soulInfo) => throw new NotSupportedException();
    /// <summary>
    /// This memory may be kept after the call, but it is a view of the sender's bytes and not a
    /// copy.
    /// </summary>
    public virtual void SyncPropertiesToClient(string ownerEntityId, uint propertyId, byte opType, ReadOnlyMemory<byte> propertyData) =>
        throw new NotSupportedException();
    public virtual void SyncArenaRpcToClient(string ownerEntityId, string methodName, byte opType, ReadOnlyMemory<byte> data) =>
        throw new NotSupportedException();
    public virtual void SyncArenaRawMessageToClient(string ownerEntityId, byte opType, ReadOnlyMemory<byte> data) => throw new NotSupportedException();
    public virtual void NotifyGateDisconnect(DisconnectClientReason reason, byte[]? customData) => throw new NotSupportedException();
    public void Invoke(string name, params object?[] args) => throw new NotSupportedException();
    public virtual void SetFilterKvs(Dictionary<string, object?> values) => throw new NotSupportedException();
    public void UnsetFilterKeys(IReadOnlyCollection<string> keys) => throw new NotSupportedException();
}
