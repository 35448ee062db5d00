/*
 * Answers the service requests of players from tables in memory, with Handle choosing by the type
 * of the request. A login puts a "BindAccount" entry into Sessions, registering the player
 * replaces it with "BindAvatar", and a logout or unregistration removes it. Throwing somebody out
 * takes two requests: the first keeps its reply in kicks and pushes KickOffEntity to the entity's
 * server, and the InnerKickOffEntityResponse that follows completes it. Requests of other types go
 * to the base class.
 */
using Kestrix.Common;
using Kestrix.Common.Micro;
using Kestrix.GameHost;
using MessagePack;

namespace GameHost.Tests.Players;

/// <summary>Knows who is logged in and where, lets players in through a queue, and has those thrown out who are in twice.</summary>
sealed class PlayerServices(Func<string, BaseEntity?> find) : TestServices(find) {
    readonly Func<string, BaseEntity?> find = find;
    /// <summary>
    /// Replies still owed for a kick, by entity id; there is room for one per entity.
    /// </summary>
    readonly Dictionary<string, Action<object>> kicks = [];

    /// <summary>Where the login of each player leads who is in already.</summary>
    public Dictionary<string, (string Type, LoginInfo Info)> Sessions { get; } = [];

    /// <summary>So many are in front of whoever asks.</summary>
    public int Waiting { get; set; }

    /// <summary>Those that wait or play, as the queue counts them.</summary>
    public List<string> Queue { get; } = [];

    public List<string> Pushes { get; } = [];

    protected override void Handle(string method, object request, Action<object> reply) {
        switch (request) {
            case LoginRequest login:
                string username = MessagePackSerializer.Deserialize<MixedLoginToken>(login.Token).Username!;
                // The first login of a username takes the session and is told "Login". A second
                // one changes nothing and gets the type and info of whoever holds it, for example
                // "BindAvatar" once a player is registered.
                if (Sessions.TryGetValue(username, out var other)) {
                    reply(new LoginResponse { Type = other.Type, Username = username, Info = MessagePackSerializer.Serialize(other.Info) });
                } else {
                    Sessions[username] = ("BindAccount", MessagePackSerializer.Deserialize<LoginInfo>(login.Info));
                    reply(new LoginResponse { Type = "Login", Username = username });
                }
                break;
            case LogoutRequest logout:
                // The entry goes only if its Auth matches that of the request, so a logout with a
                // different one leaves the session in place. The reply is the same in both cases.
                if (logout.Username != null && Sessions.TryGetValue(logout.Username, out var session) && session.Info.Auth == logout.OperatorAuth)
                    Sessions.Remove(logout.Username);
                reply(new LogoutResponse());
                break;
            // Joining the queue and asking for the place in it share one request type and differ
            // in the method name, so this guarded case has to come before the general one.
            case LoginQueueRequest queue when method == "loginQueue":
                Queue.Add(queue.Username!);
                reply(new LoginQueueResponse());
                break;
            case LoginQueueRequest:
                // The sequence is one less than Waiting: 3 gives 2, and the default of 0 gives -1.
                reply(new QueryQueueResponse { Sequence = Waiting - 1 });
                break;
            case LogoutQueueRequest left:
                Queue.Remove(left.Username!);
                reply(new LogoutQueueResponse());
                break;
            case RegisterPlayerRequest player:
                // Overwrites what the login stored under this username, so that the next login is
                // led to the avatar instead of the account.
                Sessions[player.Username!] = ("BindAvatar", MessagePackSerializer.Deserialize<LoginInfo>(player.PlayerInfo));
                reply(new RegisterPlayerResponse());
                break;
            case UnregisterPlayerRequest player:
                // The request names the avatar only, so its username is searched for; an avatar
                // that nobody has is answered all the same.
                if (PlayerOf(player.AvatarId!) is { } gone) Sessions.Remove(gone);
                reply(new UnregisterPlayerResponse());
                break;
            case NotifyMigrateRequest:
                reply(new NotifyMigrateResponse());
                break;
            case UpdateLoginInfoRequest moved:
                // The avatar must be registered already, since a null username can't be a key.
                Sessions[PlayerOf(moved.AvatarId!)!] = ("BindAvatar", moved.LoginInfo!);
                reply(new UpdateLoginInfoResponse());
                break;
            case KickOffEntityRequset kick when find(kick.EntityId!) is ServerEntity entity:
                // Kept before the push, so that the reply is found even if the entity answers
                // while the push is still running.
                kicks[kick.EntityId!] = reply;
                // Packed by hand: the first byte is the MessagePack header of an array with two
                // elements, and the method name and the request follow.
                byte[] call = [MessagePackCode.MinFixArray + 2, .. Utils.PackRpcParameters(["KickOffEntity", kick])];
                entity.GameServer.OnMicroServicePush([kick.EntityId!], new OnPushContext("", "AvatarServiceKickOff", "ENTITY"), "", call);
                break;
            case KickOffEntityRequset:
                reply(new KickOffEntityResponse { Result = KickOffResult.KEntityNotFound });
                break;
            case InnerKickOffEntityResponse kicked:
                // Taken out as it is used, so each reply is given once. A kick of this entity must
                // be pending.
                kicks.Remove(kicked.Request!.EntityId!, out Action<object>? answer);
                answer!(new KickOffEntityResponse { Result = kicked.Result });
                break;
            default:
                base.Handle(method, request, reply);
                break;
        }
    }

    /// <summary>
    /// Unpacks the mailbox of one session after another until the id matches. Without a match the
    /// default pair comes back, and its key is null.
    /// </summary>
    string? PlayerOf(string avatarId) =>
        Sessions.FirstOrDefault(session => MessagePackSerializer.Deserialize<Mailbox>(session.Value.Info.BinaryMailbox).Id == avatarId).Key;

    public override void RequireAuthAsync(string id, Action<RpcStatus, ServerMicroInvoker.GetAuthResponse?>? callback) {
        // Decided when the call is made, so a change of Unanswered before the callback runs has no
        // effect. The callback is called either way, with TIMEOUT and null in place of an answer.
        bool isAnswered = Unanswered != nameof(RequireAuthAsync);
        Kestrix.Core.IOManager.Instance.ExecuteAsync(() => {
            if (isAnswered) callback!(RpcStatus.SUCCESS, new ServerMicroInvoker.GetAuthResponse { Auth = [1] });
            else callback!(RpcStatus.TIMEOUT, null);
        });
    }

    /// <summary>
    /// Only the first of the arguments is kept, so there must be at least one.
    /// </summary>
    public override void NotifyClientPlayer(string[] entityIds, string serviceName, string methodName, params object?[] args) =>
        Pushes.Add($"{methodName} {args[0]}");
}
