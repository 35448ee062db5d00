using Kestrix.Common;
using Kestrix.Common.Entity;
using Kestrix.Property.Client;
using Kestrix.Property.Common;

namespace Bay;

/// <summary>The player's own figure, as its client has it.</summary>
public class GuestOnClient(string? id) : BaseClientAvatar(id) {
    /// <summary>x, y, z and where it looked when it left; empty the first time.</summary>
    [Property(0)] public PropertyList<float>? Place;

    [Property(0)] public PropertyDict<string, int>? Deeds;
    [Property(0)] public PropertyDict<string, int>? Things;
    [Property(0)] public PropertyDict<string, string>? Texts;
    [Property(0)] public string? Look;

    /// <summary>How much the town has heard from each of her games; none in older towns.</summary>
    [Property(0)] public PropertyDict<string, int>? Told;

    /// <summary>The same of the game that has last reminded the town, after that had lost her.</summary>
    [Property(0)] public PropertyDict<string, int>? ToldThen;

    /// <summary>The town keeps nothing of her yet.</summary>
    public bool IsNew =>
        Place is not { Count: 4 } && Told is not { Count: > 0 } && Deeds is not { Count: > 0 } && Things is not { Count: > 0 } && Texts is not { Count: > 0 };

    /// <summary>How much of what this game has told is on the town's disk.</summary>
    public int Kept { get; private set; } = -1;

    [RpcMethod(RpcKind.CLIENT_STUB)]
    public void Keep(int told) => Kept = told;

    /// <summary>How often the server has let it in: once, and again after each lost line.</summary>
    public int Arrivals { get; private set; }

    /// <summary>The script that the server wants its game to run; -1 before it has named one.</summary>
    public int Hotfix { get; private set; } = -1;

    [RpcMethod(RpcKind.CLIENT_STUB)]
    public void Mend(int hotfix) => Hotfix = hotfix;

    [RpcMethod(RpcKind.CLIENT_STUB)]
    public void Arrive() => Arrivals++;

    [RpcMethod(RpcKind.CLIENT_STUB)]
    public void TellSky(float hour, string weather) => (GameClient.GetGlobalContext() as ITownView)?.TellSky(hour, weather);

    [RpcMethod(RpcKind.CLIENT_STUB)]
    public void TellDoors(int[] open) => (GameClient.GetGlobalContext() as ITownView)?.TellDoors(open);

    [RpcMethod(RpcKind.CLIENT_STUB)]
    public void TellSwung(int door, bool isOpen) => (GameClient.GetGlobalContext() as ITownView)?.TellSwung(door, isOpen);
}
