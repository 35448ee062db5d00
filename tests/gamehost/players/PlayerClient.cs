/*
 * Plays the client's end of a player's connection without a network. The server's calls arrive in
 * Call, which answers the two auth calls and logs the others in Told. Entities are logged there as
 * well, and a GuestOnClient also becomes Figure, to which later property changes are applied.
 */
using GameHost.Tests.Local;
using Kestrix.Common;
using Kestrix.Common.Network;
using Kestrix.Core;
using Kestrix.GameHost;
using Kestrix.GameHost.Fake;
using Kestrix.Property.Client;
using Kestrix.Property.Common;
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
        // Calls that need no answer are only logged. Welcome is logged with its first two
        // arguments, as in "Welcome anna 3".
        if (name is not ("OnGetAuth" or "OnGetCrossAuth")) {
            Told.Add(name == "Welcome" ? $"Welcome {reader.ReadString()} {reader.ReadInt32()}" : name);
            return;
        }
        // The first argument isn't needed. The booleans behind it are sent back after a leading
        // true, so flags false and true in OnGetAuth become true, false, true; OnGetCrossAuth has
        // just one flag read.
        reader.Skip();
        var answer = new RpcArguments().And(true).And(reader.ReadBoolean());
        EntityMessage ready = name == "OnGetAuth" ? FakeMessage.Call("OnClientReadyInternal", answer.And(reader.ReadBoolean()))
            : FakeMessage.Call("OnClientCrossReadyInternal", answer);
        // IsGone is looked at now, but Owner only when the queued action runs; if that is no
        // AvatarEntity by then, the answer is dropped.
        if (!IsGone) IOManager.Instance.ExecuteAsync(() => (Owner as AvatarEntity)?.GameServer.OnEntityMessage(ready, this));
    }

    /// <summary>What it makes of the figure, once it has one.</summary>
    public GuestOnClient? Figure { get; private set; }

    public override void CreateChannelEntity(string typeName, string entityId, ReadOnlySpan<byte> properties, ByteString reconnectInfo, ChannelSC channel) {
        Told.Add(typeName);
        if (typeName != nameof(GuestOnClient)) return;
        Figure = new GuestOnClient(entityId);
        Figure.PutProperties(properties.ToArray());
    }

    public override void CreateClientEntity(string typeName, string entityId, ReadOnlySpan<byte> properties) => Told.Add(typeName);
    public override void SyncArenaRawMessageToClient(string ownerEntityId, byte opType, ReadOnlyMemory<byte> data) { }
    public override void SyncPropertiesToClient(string ownerEntityId, uint propertyId, byte opType, ReadOnlyMemory<byte> propertyData) {
        // As long as there is no figure, or when the change belongs to another entity, nothing is
        // applied.
        if (ownerEntityId == Figure?.Id) Figure.HandlePropertyChange(new PropertyChange(0, opType, propertyId, 0, default, propertyData), false);
    }

    public override void SetFilterKvs(Dictionary<string, object?> values) { }

    public override void NotifyGateDisconnect(DisconnectClientReason reason, byte[]? customData) => Told.Add($"{reason}");
}
