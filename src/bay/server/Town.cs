using Kestrix.Common;
using Kestrix.Core;
using Kestrix.GameHost;
using Kestrix.Logging;

[assembly: EntityDefinition]

namespace Bay;

/// <summary>
/// The harbour town: its people, its hour, its weather and its doors. The people come from a text of the content, its guests
/// from wherever players are.
/// </summary>
public class Town(string? id) : BaseSpace(id) {
    const float Step = 0.1f, TellSeconds = 60;      // the tick rate: clients smooth what lies between; and how often the hour is told
    const float UntilDoors = 3;                     // seconds, when somebody uses them without end
    const float MostAtOnce = 1;                     // seconds: after a long pause nobody has to catch up
    const int MostDoors = 256;

    readonly List<Townsperson> people = [];
    readonly List<Guest> guests = [];               // asked for in every frame
    Sky sky = new();
    readonly SortedSet<int> doors = [];             // that stand open
    List<Door> places = [];                         // of those that it knows
    readonly TokenBucket swings = new(20, 0.5), refusals = new(5, 1 / 60.0);          // the last are told in the log
    float time, untilTold = TellSeconds;
    double doorsTold;                               // at which age they are
    bool hasSwung;
    int next;                                       // of the people
    TownNotes? notes;

    Ways? ways;

    /// <summary>From how many metres guests see each other, and whoever lives here.</summary>
    public float Sight { get; private set; }

    /// <summary>The number of the script that mends players' games; 0 for none.</summary>
    public int Hotfix { get; private set; }
    bool isMendSaid;                                    // also that there is none

    /// <summary>Tells everybody who is here, and whoever comes; from now on, or only until the server ends.</summary>
    public void Mend(int hotfix, bool isNoted = true) {
        (Hotfix, isMendSaid) = (hotfix, true);
        if (isNoted) notes?.Hotfix = hotfix;
        foreach (Guest guest in Listening()) guest.CallClient(nameof(GuestOnClient.Mend), hotfix);
    }

    /// <summary>
    /// The town's server, to be started as a <see cref="LocalWorld"/> or by a program of its own. Without ways nobody has errands,
    /// without kinds of weather it stays clear, and without places doors obey whoever is anywhere.
    /// </summary>
    public static Func<GameServer, IGameServerListener> Of(string people, Ways? ways = null, string weather = "", string doors = "") =>
        server => new Game(server, people, ways, weather, doors);

    public override void OnConstruction(bool fromDb, object? userdata) {
        (string told, ways, string weather, string written) = ((string, Ways?, string, string))userdata!;
        (sky, places, Sight) = (new Sky(weather), Door.ReadAll(written), Folk.SightIn(told));
        foreach (Folk folk in Folk.ReadAll(told)) {
            Townsperson person = GameServer.CreateEntity<Townsperson>(nameof(Townsperson), null, folk);
            people.Add(person);
            Enter(person, folk.Way[0].X, folk.Way[0].Y, folk.Way[0].Z, 0, folk.Face, 0);
        }
    }

    /// <summary>Seconds that have passed here, which may be faster or slower than any clock.</summary>
    public double Age { get; private set; }

    public override void OnEntityEnter(ArenaEntity entity) { if (entity is Guest guest) guests.Add(guest); }
    public override void OnEntityLeave(ArenaEntity entity) { if (entity is Guest guest) guests.Remove(guest); }

    public override void OnUpdate(float seconds) {
        Age += seconds;
        float each = Step / people.Count;           // one after the other, or every tenth of a second one frame would wait for all
        for (time = Math.Min(time + seconds, MostAtOnce); time >= each; time -= each) {
            people[next].Live(Step, guests, people, ways);
            next = (next + 1) % people.Count;
        }
        foreach (Door door in places) if (door.Far > 0 && doors.Contains(door.Number) && !guests.Exists(door.IsNear)) Swing(door.Number, false);
        if (hasSwung && Age >= doorsTold) {
            hasSwung = false;
            foreach (Guest guest in Listening()) TellDoors(guest);
        }
        untilTold -= seconds;
        if (!sky.Live(seconds) && untilTold > 0) return;
        untilTold = TellSeconds;
        notes?.Hour = sky.Time;
        foreach (Guest guest in Listening()) TellSky(guest);
    }

    /// <summary>All but those whose line is lost for a moment: they hear it when they are back.</summary>
    IEnumerable<Guest> Listening() => guests.Where(static guest => guest.HasClient);

    /// <summary>A guest who arrives finds the town as all others have it.</summary>
    internal void Tell(Guest guest) {
        TellSky(guest);
        TellDoors(guest);
    }

    void TellSky(Guest guest) => guest.CallClient(nameof(GuestOnClient.TellSky), sky.Time, sky.Weather);

    void TellDoors(Guest guest) => guest.CallClient(nameof(GuestOnClient.TellDoors), doors.ToArray());

    /// <summary>Whoever has swung it hears so. Whoever isn't there, or comes too late, hears how things stand.</summary>
    internal void Swing(int door, bool isOpen, Guest by) {
        Door? its = places.Find(one => one.Number == door);
        bool isThere = its == null || its.IsInReach(by);
        if (isThere && (its == null || its.Obeys(by, isOpen, Age)) && Swing(door, isOpen)) by.CallClient(nameof(GuestOnClient.TellSwung), door, isOpen);
        else TellDoors(by);
        if (!isThere && refusals.Take(Age)) Log.Warn(
            $"Door {door} doesn't obey {by.GetUsername()}, who is at {Door.Write(by.Position)}: doors.txt has it at {Door.Write(its!.Place)}");
    }

    bool Swing(int door, bool isOpen) {
        if (door is < 0 or >= MostDoors || !(isOpen ? doors.Add(door) : doors.Remove(door))) return false;
        notes?.Doors = [.. doors];
        if (!hasSwung) doorsTold = Age + (swings.Take(Age) ? Step : UntilDoors);
        return hasSwung = true;
    }

    /// <summary>Goes on where the last server has left it.</summary>
    void Remember() => GameServer.CreateEntityFromDb(nameof(TownNotes), nameof(TownNotes), (_, _, found) => {
        if (found is TownNotes earlier) Take(earlier);
        else GameServer.CreatePersistentEntity<TownNotes>(
            nameof(TownNotes), nameof(TownNotes), null, fresh => fresh.Hour = sky.Time, (isStored, why, fresh) => {
                if (isStored) notes = fresh;
                else Log.Error($"The town's doors will be closed the next time: {why}");
            });
    });

    void Take(TownNotes earlier) {
        notes = earlier;
        sky.Time = earlier.Hour;
        doors.UnionWith(earlier.Doors);
        if (!isMendSaid && earlier.Hotfix > 0) Mend(earlier.Hotfix);
        foreach (Guest guest in Listening()) Tell(guest);
    }

    sealed class Game(GameServer server, string people, Ways? ways, string weather, string doors) : BaseGameServerListener {
        public override void OnGameStart() => server.CreateEntity<Town>(nameof(Town), nameof(Town), (people, ways, weather, doors)).Remember();
    }
}
