using Engine;
using Kestrix.Common;
using Kestrix.Common.Entity;
using Kestrix.Property.Common;

namespace Bay;

/// <summary>Somebody whom the player sees: one of the town's people, or another guest.</summary>
public class TownspersonOnClient(string? id) : ClientArenaEntity(id) {
    [Property(0)] public string? Who = "";
    [Property(0)] public int Which;
    [Property(0)] public float Speed;

    // Only guests have these: the name of the player, what she calls herself, and what she wears.
    [Property(0)] public string? Title = "";
    [Property(0)] public string? Called = "";
    [Property(0)] public string? Look = "";

    public event Action? Waved;

    public override void OnCreated() => (GameClient.GetGlobalContext() as ITownView)?.Enter(this);

    public override void OnDestroy() => (GameClient.GetGlobalContext() as ITownView)?.Leave(this);

    [RpcMethod(RpcKind.CLIENT_STUB)]
    public void Wave() => Waved.Tell();
}
