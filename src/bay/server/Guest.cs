using Kestrix.Common;
using Kestrix.GameHost;
using Kestrix.Property.Common;
using Kestrix.Property.Server;

namespace Bay;

/// <summary>A player's figure in the town. Its place, and what scripts note of its deeds, are there when it comes back.</summary>
[EntityType(EntityTypeEnum.ServerAvatar)]
public partial class Guest(string? id) : BaseAvatar(id) {
    const float Sight = 40;
    const int MostDeeds = 256, LongestDeed = 64;

    bool hasGone;

    /// <summary>x, y, z and where it looks; nothing before the first steps.</summary>
    [Property(PropertyFlag.PERSISTENT)] public partial PropertyList<float> Place { get; set; } = [];

    [Property(PropertyFlag.PERSISTENT)] public partial PropertyDict<string, int> Deeds { get; set; } = [];

    // What other players see of it.
    [Property(PropertyFlag.OTHER_CLIENTS)] public partial string Who { get; set; } = "hero";
    [Property(PropertyFlag.OTHER_CLIENTS)] public partial float Speed { get; set; }

    public override uint GetSaveIntervalSeconds() => 10;
    public override string GetClientName() => nameof(TownspersonOnClient);
    public override string GetOwnClientName() => nameof(GuestOnClient);

    public override void OnLogin() {
        base.OnLogin();
        float[] place = Place.Count == 4 ? [.. Place] : new float[4];
        Town town = GameServer.GetEntity<Town>(nameof(Town))!;
        town.Enter(this, place[0], place[1], place[2], 0, place[3], 0);
        AddAOI("primary", Sight);
        this.CallClient(nameof(GuestOnClient.Arrive), Place.ToArray(), Deeds.Keys.ToArray(), Deeds.Values.ToArray());
        if (town.Hotfix > 0) this.CallClient(nameof(GuestOnClient.Mend), town.Hotfix);
    }

    // What its player does.

    [RpcMethod(RpcKind.CLIENT_ONLY)]
    public void Go(float x, float y, float z, float face, float speed) {
        (hasGone, Speed) = (true, float.IsFinite(speed) ? speed : 0);
        ChangeTransform(x, y, z, 0, face, 0);
    }

    [RpcMethod(RpcKind.CLIENT_ONLY)]
    public void Greet(string personId) {
        this.CallOther(nameof(TownspersonOnClient.Wave));
        if (Space<Town>()?.GetEntity(personId) is Townsperson person) person.Answer();
    }

    /// <summary>Notes how often, or how far, something was done.</summary>
    [RpcMethod(RpcKind.CLIENT_ONLY)]
    public void Note(string deed, int value) {
        if (deed.Length <= LongestDeed && (Deeds.Count < MostDeeds || Deeds.ContainsKey(deed))) Deeds[deed] = value;
    }

    /// <summary>The place is noted when it is stored, not at each step.</summary>
    public override void SaveEntity(Action<bool, string?>? saveCallback) {
        if (hasGone) Place = [Position.X, Position.Y, Position.Z, Yaw];
        base.SaveEntity(saveCallback);
    }
}
