using System.Numerics;
using Kestrix.GameHost;
using Kestrix.Property.Common;

namespace Bay;

/// <summary>
/// An NPC of the town: has a place or a way to patrol, turns to guests who come near, and answers a greeting. Where a way is closed it
/// waits for a while, and then goes back.
/// </summary>
public partial class Townsperson(string? id) : ArenaEntity(id) {
    const float Near = 2.65f, SameFloor = 2, AnswerSeconds = 2.2f, LeastRest = 3, MostRest = 12, Ahead = 0.6f;

    Folk folk = null!;
    IReadOnlyList<Vector3> way = [];
    int next = 1, direction = 1, changes;
    float busy, rest;

    /// <summary>What it looks like, and what it has to say.</summary>
    [Property(PropertyFlag.OTHER_CLIENTS)] public partial string Who { get; set; } = "";

    /// <summary>In metres a second.</summary>
    [Property(PropertyFlag.OTHER_CLIENTS)] public partial float Speed { get; set; }

    public override string GetClientName() => nameof(TownspersonOnClient);

    public override void OnConstruction(bool fromDb, object? userdata) {
        folk = (Folk)userdata!;
        if (!folk.HasErrands) way = folk.Way;
        Who = folk.Who;
    }

    /// <summary>Waves, for all who see it.</summary>
    public void Answer() {
        busy = AnswerSeconds;
        this.CallOther(nameof(TownspersonOnClient.Wave));
    }

    internal void Live(float seconds, List<Guest> guests, Ways? ways) {
        busy -= seconds;
        Vector3 place = Position;
        if (folk.HasErrands && next < way.Count && ways != null && changes != ways.Changes()) Find(place, way[^1], ways);
        float face = folk.Face;
        float speed = 0;
        if (WhoIsNear(place, guests) is { } near) {
            face = Towards(near.Position - place);
        } else if (busy > 0) {
            face = Yaw;
        } else if (folk.HasErrands && next >= way.Count) {
            rest -= seconds;
            if (rest <= 0) SetOut(place, ways);
        } else if (way.Count > 1) {
            Vector3 left = way[next] - place;
            float step = folk.Speed * seconds;
            (face, speed) = (Towards(left), folk.Speed);
            if (!folk.HasErrands && ways != null && IsClosed(place, left, ways)) {
                speed = 0;
                rest += seconds;
                if (rest > LeastRest) (rest, next, direction) = (0, next - direction, -direction);
            } else if (left.Length() > step) {
                place += left / left.Length() * step;
            } else {
                place = way[next];
                if (!folk.HasErrands && (next + direction < 0 || next + direction == way.Count)) direction = -direction;
                next += direction;
            }
        }
        Speed = speed;
        ChangeTransform(place.X, place.Y, place.Z, 0, face, 0);
    }

    /// <summary>To another of its places, after which it rests.</summary>
    void SetOut(Vector3 place, Ways? ways) {
        rest = LeastRest + Random.Shared.NextSingle() * (MostRest - LeastRest);
        Vector3 goal = folk.Way[Random.Shared.Next(folk.Way.Count)];
        if (ways != null && Vector3.Distance(goal, place) >= 1) Find(place, goal, ways);
    }

    /// <summary>Without a way it stays, and rests.</summary>
    void Find(Vector3 place, Vector3 goal, Ways ways) => (way, next, changes) = (ways.Find(place, goal) ?? [], 1, ways.Changes());

    /// <summary>Whoever stands where something came down walks on.</summary>
    static bool IsClosed(Vector3 place, Vector3 left, Ways ways) => ways.IsClosed(place + left * MathF.Min(1, Ahead / left.Length())) && !ways.IsClosed(place);

    static Guest? WhoIsNear(Vector3 place, List<Guest> guests) {
        foreach (Guest guest in guests) if (IsNear(guest, place)) return guest;
        return null;
    }

    static bool IsNear(Guest guest, Vector3 place) {
        Vector3 away = guest.Position - place;
        return away.X * away.X + away.Z * away.Z < Near * Near && MathF.Abs(away.Y) < SameFloor;
    }

    static float Towards(Vector3 way) => MathF.Atan2(way.X, way.Z) * 180 / MathF.PI;
}
