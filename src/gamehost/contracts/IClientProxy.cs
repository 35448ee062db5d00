using Kestrix.Common;
using Kestrix.Common.Entity;
using Kestrix.Common.Network;
using Kestrix.Protocol;

namespace Kestrix.GameHost;

/// <summary>One connected client, as the server reaches it.</summary>
public interface IClientProxy : IRemoteProxy {
    string Ip { get; }
    int Port { get; }
    string SessionId { get; }
    string GateId { get; }
    IGateHandler GateHandler { get; }
    ByteString BinarySessionId { get; }

    /// <summary>The account or figure that the client plays.</summary>
    IAvatarEntity? Owner { get; set; }

    void LoseConnection();

    /// <summary>Makes the player's own entity on the client, with a channel to it.</summary>
    void CreateChannelEntity(string typeName, string entityId, ReadOnlySpan<byte> properties, ByteString reconnectInfo, ChannelSC channel);

    /// <summary>Makes an entity that the player sees.</summary>
    void CreateClientEntity(string typeName, string entityId, ReadOnlySpan<byte> properties);

    void NotifyClientBindAvatar(string username, LoginInfo loginInfo);
    void NotifyClientBindAccount(string username, LoginInfo loginInfo);
    void NotifyClientBindSoul(SoulInfo soulInfo);

    // Changes and messages of entities that the client has. The memory is only valid during the call.
    void SyncPropertiesToClient(string ownerEntityId, uint propertyId, byte opType, ReadOnlyMemory<byte> propertyData);
    void SyncArenaRpcToClient(string ownerEntityId, string methodName, byte opType, ReadOnlyMemory<byte> data);
    void SyncArenaRawMessageToClient(string ownerEntityId, byte opType, ReadOnlyMemory<byte> data);

    void NotifyGateDisconnect(DisconnectClientReason reason, byte[]? customData);

    /// <summary>A call over the entity's channel.</summary>
    void Invoke(string name, params object?[] args);

    /// <summary>Values that broadcasts choose their clients by.</summary>
    void SetFilterKvs(Dictionary<string, object?> values);
    void UnsetFilterKeys(IReadOnlyCollection<string> keys);
}
