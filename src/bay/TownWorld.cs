using Bay;
using Client.Net;
using Engine;
using Kestrix.Common.Entity;
using Kestrix.GameHost;

namespace Client.Bay;

/// <summary>
/// The town as a world with a life of its own, in this process or where <see cref="WorldServer"/> says: who is in sight, where the player was last time, and what it has
/// done. Scripts give the people it sees their bodies, and tell it where the player goes.
/// </summary>
public sealed class TownWorld : ITownView {
    const float TellSeconds = 0.1f;

    /// <summary>Lets the people of a town in this process find their ways.</summary>
    public static Ways? Ways;

    readonly IWorld world;
    readonly Dictionary<TownspersonOnClient, Neighbour> neighbours = [];
    float untilTold;
    int hotfix = -1;
    GuestOnClient? arrived; // after a lost connection there is another one

    /// <summary>The people as a text of the content has them.</summary>
    public TownWorld(string people) {
        world = WorldServer.Address is { } address ? new JoinedWorld(address, WorldServer.Player) : Start(Town.Of(people, Ways), Path.Combine(Folders.Persistent, "town.json"));
        world.Client.SetGlobalContext(this);
    }

    /// <summary>Nothing that is wrong with the file keeps the player out.</summary>
    static LocalWorld Start(Func<GameServer, IGameServerListener> town, string file) {
        try {
            try {
                return LocalWorld.Start(town, file);
            } catch (FormatException e) when (File.Exists(file)) {
                File.Move(file, file + ".unreadable", overwrite: true);
                Log.Error($"What was noted of the town can't be read. It lies aside as {file}.unreadable, and the town begins anew. {e.Message}");
                return LocalWorld.Start(town, file);
            }
        } catch (Exception e) when (e is IOException or UnauthorizedAccessException) {
            Log.Error($"Nothing of the town will be noted: {e.Message}");
            return LocalWorld.Start(town);
        }
    }

    /// <summary>Somebody has come into sight.</summary>
    public event Action<Neighbour>? Came;

    /// <summary>Somebody is out of sight, or gone.</summary>
    public event Action<Neighbour>? Left;

    /// <summary>The player is in the town. Its last place, or none the first time, is there now.</summary>
    public event Action? Arrived;

    /// <summary>The server has named a script that mends the game; 0 takes it back.</summary>
    public event Action<int>? Mended;

    GuestOnClient? Player => world.Player as GuestOnClient;

    /// <summary>Shows the other services of the same server who the player is. Empty before it has let her in, and in a town of her own.</summary>
    public string Signature => (world as JoinedWorld)?.Signature ?? "";

    /// <summary>How things stand with the server of a town elsewhere: "In", "Seeking", "Lost", "Refused", "Elsewhere" or "SentAway". In a town of her own she is always in.</summary>
    public string Line => ((world as JoinedWorld)?.Line ?? WorldLine.In).ToString();

    /// <summary>Milliseconds there and back; -1 while nothing comes.</summary>
    public int Ping => (world as JoinedWorld)?.Ping ?? 0;

    /// <summary>The player wants to come in again after she was refused or sent away.</summary>
    public void Return() => (world as JoinedWorld)?.Return();

    /// <summary>By which name they know her.</summary>
    public string Name => (world as JoinedWorld)?.Name ?? "";

    /// <summary>Whether the player has been here before.</summary>
    public bool IsKnown => Player is { Place.Length: 4 };

    // Where it was then.
    public float X => Player!.Place[0];
    public float Y => Player!.Place[1];
    public float Z => Player!.Place[2];
    public float Face => Player!.Place[3];

    /// <summary>How often, or how far, the player has done something; 0 for never.</summary>
    public int Done(string deed) => Player?.Deeds.GetValueOrDefault(deed) ?? 0;

    /// <summary>Notes that for the next time.</summary>
    public void Note(string deed, int value) {
        if (Player is not { HasArrived: true } player) return;
        player.Deeds[deed] = value;
        player.CallServer(nameof(Guest.Note), deed, value);
    }

    /// <summary>The player greets somebody.</summary>
    public void Greet(Neighbour neighbour) => Player?.CallServer(nameof(Guest.Greet), neighbour.Id);

    /// <summary>Once a frame: the town's time goes on, and it hears where the player is.</summary>
    public void Update(float seconds, float x, float y, float z, float face, float speed) {
        untilTold -= seconds;
        if (arrived != null && arrived == Player && untilTold <= 0) {
            untilTold = TellSeconds;
            arrived.CallServer(nameof(Guest.Go), x, y, z, face, speed);
        }
        world.Update(seconds);
        if (Player is { HasArrived: true } player && player != arrived) {
            arrived = player;
            Arrived?.Invoke();
        }
        if (Player is { Hotfix: >= 0 } mended && mended.Hotfix != hotfix) Mended?.Invoke(hotfix = mended.Hotfix);
        foreach (Neighbour neighbour in neighbours.Values) neighbour.Glide(seconds);
    }

    void ITownView.Enter(TownspersonOnClient person) {
        var neighbour = new Neighbour(person);
        neighbours.Add(person, neighbour);
        Came?.Invoke(neighbour);
    }

    void ITownView.Leave(TownspersonOnClient person) {
        if (neighbours.Remove(person, out Neighbour? neighbour)) Left?.Invoke(neighbour);
    }

    /// <summary>Everything is noted before this returns.</summary>
    public void Close() {
        try {
            world.Dispose();
        } catch (Exception e) when (e is IOException or UnauthorizedAccessException) {
            Log.Error($"The last that happened in the town could not be noted: {e.Message}");
        }
    }
}
