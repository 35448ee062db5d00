/*
 * Sends one entity message from a client into a server with three entities and checks who has
 * heard it. Each case names a target, a method, the parameters as hex digits and the text expected
 * from all entities together, which is empty if the call must be dropped. Afterwards the same
 * message is sent once more by a client without an owner, which may only leave a line in the log.
 */
using System.Text;
using Kestrix.Core;
using Kestrix.GameHost;
using Kestrix.Protocol;

namespace GameHost.Tests.Host;

public sealed class ClientMessageTests : IDisposable {
    readonly TestCluster cluster = new();

    public void Dispose() => cluster.Dispose();

    static ByteString Bytes(string text) => ByteString.CopyFrom(Encoding.UTF8.GetBytes(text));

    /// <summary>
    /// Without a target the message goes to the client's owner, here "me". Without a method it goes
    /// to OnCallRpcMessage as a numbered message.
    /// </summary>
    [Theory]
    [InlineData(null, "ForClients", "A178", "me: x")]
    [InlineData("me", "ForClients", "A178", "me: x")]
    [InlineData("villager", "ForClients", "A178", "villager: x")]
    [InlineData("other", "ForClients", "A178", "")] // another player's
    [InlineData("nobody", "ForClients", "A178", "")]
    [InlineData(null, "ForServers", "A178", "")]
    [InlineData(null, "ForNobody", "A178", "")]
    [InlineData(null, "Destroy", "C2", "")]
    [InlineData(null, "ForClients", "05", "")] // no text
    [InlineData(null, "ForClients", "", "")]
    [InlineData(null, null, "0200000009", "me: 2 09")]
    [InlineData(null, null, "020000", "")] // has no whole number
    public void A_client_reaches_what_is_marked_for_it(string? target, string? method, string parameters, string heard) {
        GameServer town = cluster.Start();
        var client = new TestClient();
        Talker[] all = [
            town.CreateEntity<Player>("Player", "me"), town.CreateEntity<Player>("Player", "other"),
            town.CreateEntity<Talker>("Talker", "villager"),
        ];
        ((Player)all[0]).Client = client;
        // The link is needed in both directions: the player knows its client, and the server finds
        // the sender through Owner.
        client.Owner = (Player)all[0];
        var message = new EntityMessage { Parameters = ByteString.CopyFrom(Convert.FromHexString(parameters)) };
        if (target != null) message.EntityId = ByteString.CopyFrom(IdManager.StrToBin(target));
        if (method != null) message.MethodName = Bytes(method);
        town.OnEntityMessage(message, client);
        // Joins what all three have heard, so a call that reaches the wrong entity shows up as
        // well.
        Assert.Equal(heard, string.Join(' ', all.SelectMany(entity => entity.Heard, (entity, word) => $"{entity.Id}: {word}")));
        // The case that names Destroy must not have ended anyone.
        Assert.Equal(3, town.GetEntitys().Length);
        client.Owner = null;
        town.OnEntityMessage(message, client);
        Assert.True(cluster.Runtime.Log.Has("client proxy has no owner"));
    }
}

public class Player(string? id) : Talker(id), IAvatarEntity {
    public IClientProxy? Client { get; set; }
    void IAvatarEntity.OnLoseClientInternal() { }
    void IAvatarEntity.DisconnectClient(DisconnectClientReason reason, byte[]? customData) { }
    bool IAvatarEntity.VerifyAuth(string auth) => false;
    /// <summary>
    /// Writes down number and rest: "0200000009" arrives as "2 09", so the first four bytes are the
    /// number, lowest byte first.
    /// </summary>
    public override void OnCallRpcMessage(uint messageTypeId, ReadOnlyMemory<byte> memory) => Heard.Add($"{messageTypeId} {Convert.ToHexString(memory.Span)}");
}
