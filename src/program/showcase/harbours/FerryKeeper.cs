using Engine;
using Kestrix.Common;
using Kestrix.Common.Network;
using Kestrix.GameHost;
using Kestrix.Property.Common;

namespace Client.Showcase;

/// <summary>Lights the lamp of a quay, and tells the neighbour on the other host of each boat that goes.</summary>
public partial class FerryKeeper(string? id) : ArenaEntity(id) {
    [Property(PropertyFlag.OTHER_CLIENTS)] public partial bool IsLit { get; set; }

    public Mailbox? Neighbour { get; set; }

    /// <summary>Whoever shows this hears what is said.</summary>
    public Action<string>? Said { get; set; }

    public override string GetClientName() => nameof(FerryKeeperOnClient);

    public override void OnEnterView(ArenaEntity other) => IsLit = true;

    public override void OnLeaveView(ArenaEntity? other) {
        IsLit = false;
        ChannelServer(Neighbour!, nameof(Expect), Id, (Action<string>)(answer => Said.Tell($"{Neighbour!.Id}: {answer}")));
    }

    [RpcMethod(RpcKind.CHANNEL_SERVER_ONLY)]
    public void Expect(ChannelContext context, string from) => context.Reply($"a boat from {from}, I'll light the lamp");
}
