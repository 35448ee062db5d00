using Kestrix.Common;
using Kestrix.GameHost;

namespace Client.Showcase;

/// <summary>The door of a host: whoever has waited in the queue chooses one of two boats.</summary>
public class FerryAccount(string? id) : BaseAccount(id) {
    static readonly string[] flags = ["red", "green"];

    /// <summary>Among these; none before it is time.</summary>
    public List<string>? Choice { get; private set; }

    [RpcMethod(RpcKind.CLIENT_ONLY)] public void Login(byte[] token) => HandleToken(token);
    [RpcMethod(RpcKind.CLIENT_ONLY)] public void Choose(string boat) => SelectAvatar(boat);

    public override void OnQueryLoginQueue(long position, long total, long waitingSeconds) =>
        this.CallClient("OnLoginQueueNotify", position, total, waitingSeconds);

    public override bool EnableCustomAvatarCreating() => true;

    public override void OnNotifySelectAvatar(List<string> avatarIds) {
        if (avatarIds.Count == flags.Length) Choice = avatarIds;
        else CreateCharacter(null, boat => ((Ferry)boat).Flag = flags[avatarIds.Count]);
    }
}
