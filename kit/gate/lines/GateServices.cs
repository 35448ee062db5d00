/*
 * Answers what clients ask of named services: Answer passes a request to Handle, which picks a
 * case by service and method, decodes the MessagePack parameters with Read and encodes its reply
 * with Write. Login and bind change the session, pushes go back out through GateServer.Push, and
 * chat requests go to the ChatServer held here. A null result stands for no reply.
 */
using Kestrix.Client;
using Kestrix.Common;
using Kestrix.Common.Entity;
using Kestrix.Common.Micro;
using Kestrix.Common.Micro.Internal;
using Kestrix.Protocol;
using MessagePack;

namespace Gate;

/// <summary>The micro services behind the gate: login, list of servers, the gate itself, pushes, and the chat.</summary>
sealed class GateServices(GateServer gate, string? chatFile, IReadOnlyCollection<string>? people) : IDisposable {
    /// <summary>
    /// Made while GateServer's constructor runs: Loop, Traffic and Port are set by then, but what
    /// the caller gives in an object initializer, such as Game, is not.
    /// </summary>
    readonly ChatServer chat = new(gate, chatFile, people);

    /// <summary>The client's connection has ended.</summary>
    public void Leave(Session session) => chat.Leave(session);

    /// <summary>Deletes what a player has said. Done when the disk has nothing of it any more.</summary>
    public Task Forget(string player) => chat.Forget(player);

    /// <summary>The operator says something to all players.</summary>
    public void Announce(string text) => chat.Announce(text);

    /// <summary>
    /// GateServer.Close calls this after Loop.Dispose, so the chat must not need the loop to
    /// finish.
    /// </summary>
    public void Dispose() => chat.Dispose();

    /// <summary>None when the gate has no such service, or can't read what it is asked; then the caller waits in vain, as with a real one.</summary>
    public byte[]? Answer(Session session, MsRequest request) {
        // Only unreadable input ends here; other exceptions reach the caller. The cases that use
        // Read do so before they change anything, so such a request leaves the session as it was.
        try {
            return Handle(session, request);
        } catch (MessagePackSerializationException e) {
            session.Note($"asks {request.Service}.{request.Method} for something that can't be read: {e.GetBaseException().Message}");
            return null;
        }
    }

    byte[]? Handle(Session session, MsRequest request) {
        ReadOnlyMemory<byte> data = request.Params.Memory;
        switch (request.Service, request.Method) {
            case ("LoginService", "verifySdk"):
                string? ticket = Read<LoginAgent.VerifyWithSdkRequest>(data).Ticket, player = session.Accounts.PlayerWith(ticket);
                // Runs for banned players too, since the ban is looked up only afterwards.
                if (player != null) session.Accounts.Begin(player);
                return player != null && !session.Accounts.Bans.Has(player)
                    ? Write(new LoginAgent.VerifyWithSdkResponse { Token = LogIn(session, player) })
                    : Write(new LoginAgent.VerifyWithSdkResponse { Ret = [false, Refuse(session, player, ticket)] });
            case ("LoginService", "verifyWithoutSdk"):
                string? user = Read<LoginAgent.VerifyWithoutSdkRequest>(data).Username;
                return session.Accounts.TrustsNames && !string.IsNullOrEmpty(user) && !session.Accounts.Bans.Has(user)
                    ? Write(new LoginAgent.VerifyWithoutSdkResponse { Token = LogIn(session, user) })
                    : Write(new LoginAgent.VerifyWithoutSdkResponse { Ret = [false, "nobody gets in by name alone, since others can reach this server"] });
            case ("DirectoryService", "getServerInfos"):
                // A machine may have several addresses, so the client is told the one by which it
                // has reached the gate itself.
                var server = new LoginAgent.ServerInfo {
                    ClusterId = GateServer.Cluster, ClusterName = Client.Game.Product.Name, Status = "ready", Addrs = [$"{session.Here}"]
                };
                return Write(new LoginAgent.GetServerInfosResponse { Total = 1, To = 1, Servers = [server] });
            case ("KestrixGate", "bind"):
                GameClient.ClientBindRequest bind = Read<GameClient.ClientBindRequest>(data);
                // The proof must match byte for byte before the session is touched; a failed bind
                // keeps an earlier CallerId.
                if (!LoginTickets.RightToCall(bind.Id).AsSpan().SequenceEqual(bind.Auth))
                    return Write(new MicroResponse { Ret = [false, "this is no proof of that player"] });
                // GateServer.Push finds its receivers by this id, and a later bind replaces it.
                session.CallerId = bind.Id;
                // A session that already has a player keeps that one, even when it binds another
                // id. Unlike LogIn below, this issues no token.
                if (session.Player == null) session.LogIn(bind.Id!);
                return Write(new MicroResponse());
            case ("KestrixGate", "unbind"):
                // Ends pushes to this session, but its player stays logged in.
                session.CallerId = null;
                return Write(new MicroResponse());
            case ("KestrixGate", "refreshAuth"):
                return Write(new MicroResponse { Ret = [true, Convert.ToBase64String(Read<ClientRefreshAuthRequest>(data).OldAuth ?? [])] });
            case ("PushService", "unreliablePush"):
                UnreliablePushRequest push = Read<UnreliablePushRequest>(data);
                bool mayPush = MayPush(session, push.Service);
                // Drops missing ids: ["a", null] becomes ["a"]. GateServer.Push ignores the list
                // when the type is the whole world.
                string[] ids = [.. (push.OrgIds ?? []).OfType<string>()];
                if (mayPush && push.IsToClient) gate.Push(push.OrgType ?? "", ids, push.Service ?? "", push.Method ?? "", push.Params ?? []);
                // Tells whether the session may push, not whether anybody was reached: with
                // IsToClient false nothing is sent, and the status can still be true.
                return Write(new UnreliablePushResponse { Status = mayPush });
            case ("PushService", "commitAndPush"):
                CommitAndPushReq reliable = Read<CommitAndPushReq>(data);
                if (!MayPush(session, reliable.Service)) return Write(new MicroResponse { Ret = [false, "only players may push, and not in the chat's name"] });
                // Goes to a single id, the owner's, so only sessions bound to it get the push.
                gate.Push(PushType.PUSH_ORG_TYPE_ENTITY, [reliable.Owner ?? ""], reliable.Service ?? "", reliable.Method ?? "", reliable.Params ?? []);
                return Write(new MicroResponse());
            case (ChatServer.Service, { } method): return chat.Handle(session, method, data.ToArray());
            case ("EchoService", _): return request.Params.ToByteArray();
            default:
                session.Note($"calls {request.Service}.{request.Method}, which this gate does not have; there will be no answer");
                return null;
        }
    }

    /// <summary>
    /// The log gets the full reason, with the name that the ticket claims; the client hears only
    /// that the player is banned or where tickets come from.
    /// </summary>
    static string Refuse(Session session, string? player, string? ticket) {
        string why = player != null ? $"{player} is banned" : LoginTickets.NameIn(ticket) is { } name
            ? $"her game says that she is {name}, by a sign-in of another town or from before she had a new password"
            : "her game shows no account or guest of this town";
        session.Note($"at {session.Address} isn't let in: {why}");
        return player == null ? $"tickets come from /sdk/login; without it, the only one here is {LoginTickets.PracticeTicket}" : LoginAgent.Banned;
    }

    /// <summary>
    /// Checks nothing itself: callers must have settled ticket or name, and the ban, before.
    /// </summary>
    static byte[] LogIn(Session session, string player) {
        session.LogIn(player);
        return session.Accounts.Issue(player);
    }

    /// <summary>Whoever has logged in may send others what it likes, but the chat alone says who has said what.</summary>
    bool MayPush(Session session, string? service) {
        // All three must hold: a login, a service other than the chat, and a gate that allows
        // pushes. Both push methods ask here before they send.
        if (session.IsLoggedIn && service != ChatServer.Service && gate.LetsPlayersPush) return true;
        session.Note($"may not push in the name of {service}{(session.IsLoggedIn ? "" : ": it has not logged in")}");
        return false;
    }

    /// <summary>
    /// MessagePack can carry a nil, the single byte 0xC0, which decodes to null without an error.
    /// It is thrown as unreadable here, so Answer treats both alike and the cases never get a null
    /// record.
    /// </summary>
    static T Read<T>(ReadOnlyMemory<byte> data) =>
        MessagePackSerializer.Deserialize<T?>(data) ?? throw new MessagePackSerializationException("there is nothing");

    static byte[] Write<T>(T record) => MessagePackSerializer.Serialize(record);
}
