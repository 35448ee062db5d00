using Kestrix.Common;
using Kestrix.GameHost;

[assembly: EntityDefinition]

namespace Bay;

/// <summary>The harbour town. Its people come from a text of the content, its guests from wherever players are.</summary>
public class Town(string? id) : BaseSpace(id) {
    const float Step = 0.1f; // how often somebody moves; clients smooth what lies between

    readonly List<Townsperson> people = [];
    float time;

    Ways? ways;

    /// <summary>The number of the script that mends players' games; 0 for none.</summary>
    public int Hotfix { get; private set; }

    /// <summary>Tells everybody who is here, and whoever comes.</summary>
    public void Mend(int hotfix) {
        Hotfix = hotfix;
        foreach (Guest guest in GetEntities<Guest>()) guest.CallClient(nameof(GuestOnClient.Mend), hotfix);
    }

    /// <summary>The town's server, to be started as a <see cref="LocalWorld"/> or by a program of its own. Without ways nobody has errands.</summary>
    public static Func<GameServer, IGameServerListener> Of(string people, Ways? ways = null) => server => new Game(server, people, ways);

    public override void OnConstruction(bool fromDb, object? userdata) {
        (string told, ways) = ((string, Ways?))userdata!;
        foreach (Folk folk in Folk.ReadAll(told)) {
            Townsperson person = GameServer.CreateEntity<Townsperson>(nameof(Townsperson), null, folk);
            people.Add(person);
            Enter(person, folk.Way[0].X, folk.Way[0].Y, folk.Way[0].Z, 0, folk.Face, 0);
        }
    }

    public override void OnUpdate(float seconds) {
        for (time += seconds; time >= Step; time -= Step) {
            List<Guest> guests = GetEntities<Guest>();
            foreach (Townsperson person in people) person.Live(Step, guests, ways);
        }
    }

    sealed class Game(GameServer server, string people, Ways? ways) : BaseGameServerListener {
        public override void OnGameStart() => server.CreateEntity<Town>(nameof(Town), nameof(Town), (people, ways));
    }
}
