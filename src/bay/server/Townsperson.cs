using System.Numerics;
using Kestrix.GameHost;
using Kestrix.Property.Common;

namespace Bay;

/// <summary>
/// An NPC of the town: has a place or a way to patrol, turns to guests who come near, and answers a greeting. Where a way is closed, or a guest
/// stands in it, it waits for a while, and then goes elsewhere.
/// </summary>
public partial class Townsperson(string? id) : ArenaEntity(id) {
    const float WaitSeconds = 1.5f;                 // for a guest who says again and again that he is on the way
    const float Near = 3.3f, Talks = 7, SameFloor = 2, AnswerSeconds = 2.2f, LeastRest = 3, MostRest = 12, Ahead = 0.6f, Room = 1, Listens = 15;
    const float Patience = 20, Notices = 1.5f;      // seconds beside a guest whom it has answered, and beside any other
    const float Muzzle = 1.5f, Flank = 0.6f;        // metres between a rider and whoever is before him, and beside him
    const float Tact = 1.5f;                        // metres from two who talk, for whoever would walk through between them

    Folk folk = null!;
    IReadOnlyList<Vector3> way = [];
    int next = 1, direction = 1, changes;
    float busy, rest, waited;                       // seconds, the last beside a guest since he arrived, or heard an answer
    float stopped;                                  // seconds before something in its way
    Guest? listener;                                // who has heard that, and is still there

    /// <summary>What it looks like, and what it has to say.</summary>
    [Property(PropertyFlag.OTHER_CLIENTS)] public partial string Who { get; set; } = "";

    /// <summary>Which of several it is who are called the same.</summary>
    [Property(PropertyFlag.OTHER_CLIENTS)] public partial int Which { get; set; }

    /// <summary>In metres a second.</summary>
    [Property(PropertyFlag.OTHER_CLIENTS)] public partial float Speed { get; set; }

    public override string GetClientName() => nameof(TownspersonOnClient);

    public override void OnConstruction(bool fromDb, object? userdata) {
        folk = (Folk)userdata!;
        if (!folk.HasErrands) way = folk.Way;
        (Who, Which) = (folk.Who, folk.Which);
    }

    /// <summary>Waves, for all who see it, and turns to whoever has greeted it.</summary>
    public void Answer(Guest guest) {
        (busy, waited, listener) = (AnswerSeconds, -Listens, guest);
        this.CallOther(nameof(TownspersonOnClient.Wave));
    }

    /// <summary>Stands still for a moment: a guest is on the way to it, and says so again and again.</summary>
    public void Wait() => busy = Math.Max(busy, WaitSeconds);

    internal void Live(float seconds, List<Guest> guests, List<Townsperson> people, Ways? ways) {
        busy -= seconds;
        Vector3 place = Position;
        if (folk.HasErrands && next < way.Count && ways != null && changes != ways.Changes()) Find(place, way[^1], ways);
        float face = folk.Face;
        float speed = 0;
        bool isLeft = listener != null && !(guests.Contains(listener) && IsNear(listener, place, waited < 0 ? Talks : Near));
        if (isLeft) (listener, waited) = (null, Math.Max(waited, 0));
        Guest? near = listener ?? WhoIsNear(place, guests);
        waited = near == null ? 0 : waited + seconds;
        float patience = listener == null ? Notices : Patience;
        if (near != null && (folk.Way.Count < 2 || waited < 0 || waited < patience && !IsTaken(place, people))) {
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
            bool isBarred = !folk.HasErrands && ways != null && IsClosed(place, left, ways);
            bool isStopped = near != null && IsInWay(near.Position - place, left)
                || MeetsMount(place, left, people) || MeetsTalk(place, left, people) || isBarred;
            stopped = isStopped ? stopped + seconds : 0;
            if (isStopped) {
                speed = 0;
                if (stopped > LeastRest) GoElsewhere();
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

    void GoElsewhere() {
        stopped = 0;
        if (folk.HasErrands) (rest, way) = (1, []);
        else (next, direction) = (next - direction, -direction);
    }

    /// <summary>Whether it has to leave the place to somebody else, who stays: the first of them does, or whoever never goes anywhere.</summary>
    bool IsTaken(Vector3 place, List<Townsperson> people) {
        bool comesLater = true;
        foreach (Townsperson other in people) {
            if (other == this) comesLater = false;
            else if ((comesLater || other.folk.Way.Count < 2) && Vector3.DistanceSquared(other.Position, place) < Room * Room) return true;
        }
        return false;
    }

    /// <summary>Somebody is before it, and one of them rides: a mount's head is in nobody's arms.</summary>
    bool MeetsMount(Vector3 place, Vector3 left, List<Townsperson> people) {
        float far = MathF.Sqrt(left.X * left.X + left.Z * left.Z);
        foreach (Townsperson other in people) {
            if (other == this || !folk.Rides && !other.folk.Rides) continue;
            Vector3 to = other.Position - place;
            float along = to.X * left.X + to.Z * left.Z, aside = to.X * left.Z - to.Z * left.X;
            if (along > 0 && along < Muzzle * far && MathF.Abs(aside) < Flank * far && MathF.Abs(to.Y) < SameFloor) return true;
        }
        return false;
    }

    /// <summary>A guest and somebody who speaks to him are before it: nobody walks through between them.</summary>
    bool MeetsTalk(Vector3 place, Vector3 left, List<Townsperson> people) {
        Vector3 ahead = place + left * MathF.Min(1, Tact / left.Length());
        foreach (Townsperson other in people) {
            if (other == this || other.waited >= 0 || other.listener is not { } guest || MathF.Abs(other.Position.Y - place.Y) >= SameFloor) continue;
            Vector3 speaker = other.Position, hears = guest.Position;
            bool isAcross = Side(speaker, hears, place) * Side(speaker, hears, ahead) < 0;
            if (isAcross && Side(place, ahead, speaker) * Side(place, ahead, hears) < 0) return true;
        }
        return false;
    }

    /// <summary>Above 0 on one side of a line, below 0 on the other.</summary>
    static float Side(Vector3 from, Vector3 to, Vector3 place) => (to.X - from.X) * (place.Z - from.Z) - (to.Z - from.Z) * (place.X - from.X);

    static bool IsInWay(Vector3 guest, Vector3 left) => guest.X * guest.X + guest.Z * guest.Z < Room * Room && guest.X * left.X + guest.Z * left.Z > 0;

    /// <summary>Whoever stands where something came down walks on.</summary>
    static bool IsClosed(Vector3 place, Vector3 left, Ways ways) => ways.IsClosed(place + left * MathF.Min(1, Ahead / left.Length())) && !ways.IsClosed(place);

    static Guest? WhoIsNear(Vector3 place, List<Guest> guests) {
        foreach (Guest guest in guests) if (IsNear(guest, place, Near)) return guest;
        return null;
    }

    static bool IsNear(Guest guest, Vector3 place, float metres) {
        Vector3 away = guest.Position - place;
        return away.X * away.X + away.Z * away.Z < metres * metres && MathF.Abs(away.Y) < SameFloor;
    }

    static float Towards(Vector3 way) => MathF.Atan2(way.X, way.Z) * 180 / MathF.PI;
}
