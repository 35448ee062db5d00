using Kestrix.Common;
using Kestrix.Common.Network;
using Kestrix.Core;
using Kestrix.GameHost;
using Kestrix.GameHost.Fake;
using Kestrix.Protocol;
using MessagePack;

namespace GameHost.Tests.Players;

/// <summary>A client that shows the services what the server gives it, as a real one does, and remembers what it was told.</summary>
sealed class PlayerClient : TestClient {
    public List<string> Told { get; } = [];

    /// <summary>Its connection is lost: it answers no more.</summary>
    public bool IsGone { get; set; }

    public override ByteString BinarySessionId => ByteString.CopyFrom([1, 2]);

    public override void Call<TArguments>(string name, TArguments arguments) {
        EntityMessage call = FakeMessage.Call(name, arguments);
        var reader = new MessagePackReader(call.Parameters.Memory);
        if (name != "OnGetAuth") {
            Told.Add(name == "Welcome" ? $"Welcome {reader.ReadString()} {reader.ReadInt32()}" : name);
            return;
        }
        reader.Skip();
        EntityMessage ready = FakeMessage.Call("OnClientReadyInternal", new RpcArguments().And(true).And(reader.ReadBoolean()).And(reader.ReadBoolean()));
        if (!IsGone) IOManager.Instance.ExecuteAsync(() => (Owner as AvatarEntity)?.GameServer.OnEntityMessage(ready, this));
    }

    public override void CreateChannelEntity(string typeName, string entityId, ReadOnlySpan<byte> properties, ByteString reconnectInfo, ChannelSC channel) =>
        Told.Add(typeName);
    public override void CreateClientEntity(string typeName, string entityId, ReadOnlySpan<byte> properties) { }
    public override void SyncArenaRawMessageToClient(string ownerEntityId, byte opType, ReadOnlyMemory<byte> data) { }
    public override void SyncPropertiesToClient(string ownerEntityId, uint propertyId, byte opType, ReadOnlyMemory<byte> propertyData) { }
    public override void SetFilterKvs(Dictionary<string, object?> values) { }

    public override void NotifyGateDisconnect(DisconnectClientReason reason, byte[]? customData) => Told.Add($"{reason}");
}
