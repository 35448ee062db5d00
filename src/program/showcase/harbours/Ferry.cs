/*
 * Moves a boat between its quay's berth and 0, the middle, where it is teleported to the
 * neighbouring quay. Login and arrival both go through Land, which enters the quay and then sets
 * the range of sight. Sail does one step of time: leaves tells whether the boat heads for the
 * middle or for the berth, and rest counts its stay there.
 */
using Kestrix.Common;
using Kestrix.GameHost;
using Kestrix.Property.Common;
using Kestrix.Property.Server;

namespace Client.Showcase;

/// <summary>A player's boat, as the hosts have it. It sails from its quay to the middle of the bay, where the other host takes it on.</summary>
public partial class Ferry(string? id) : BaseAvatar(id) {
    const float MetresPerSecond = 5, RestSeconds = 0.5f, Sight = 16;
    const uint Own = PropertyFlag.PERSISTENT | PropertyFlag.OWN_CLIENT;

    bool leaves, isUnderWay;
    float rest;

    [Property(Own)] public partial string Flag { get; set; } = "red";
    [Property(Own)] public partial int Trips { get; set; }
    [Property(Own)] public partial PropertyDict<string, int> Visits { get; set; } = [];

    public override uint GetSaveIntervalSeconds() => 10;
    public override string GetOwnClientName() => nameof(FerryOnClient);

    public override void OnConstruction(bool fromDb, object? userdata) {
        base.OnConstruction(fromDb, userdata);
        AddComponent(new FerryHold());
    }

    public override void OnLogin() {
        base.OnLogin();
        FerryQuay quay = GameServer.GetEntitys().OfType<FerryQuay>().Single();
        Land(quay, quay.Berth);
    }

    public override void OnTeleported(ServerEntity entity) {
        Trips++;
        Land((FerryQuay)entity, Position.X);
    }

    void Land(FerryQuay quay, float x) {
        float target = x == quay.Berth ? 0 : quay.Berth;
        quay.Enter(this, x, 0, 0, 0, x < target ? 90 : -90, 0);
        AddAOI("primary", Sight);
    }

    /// <summary>The time of its quay goes on. Without its player it waits.</summary>
    public void Sail(FerryQuay quay, float seconds) {
        // Once the teleport has been asked for, isUnderWay keeps further steps from moving the
        // boat or asking again.
        if (!IsClientReady() || isUnderWay) return;
        float target = leaves ? 0 : quay.Berth, way = target - Position.X, step = MetresPerSecond * seconds;
        // Within one step of the target it counts as there and isn't moved any more. With steps of
        // 0.1 seconds that is half a metre.
        if (MathF.Abs(way) > step) {
            ChangeTransform(Position.X + MathF.Sign(way) * step, 0, 0, 0, MathF.Sign(way) * 90, 0);
        } else if (leaves) {
            isUnderWay = true;
            Teleport(quay.Neighbour!);
        } else if ((rest += seconds) > RestSeconds) {
            // The visit is counted here, once in a stay, as the boat heads for the middle from the
            // next step on.
            leaves = true;
            Visits[quay.Id] = Visits.GetValueOrDefault(quay.Id) + 1;
        }
    }
}
