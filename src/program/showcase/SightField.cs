using Engine;
using Kestrix.ClientForEngine;
using Kestrix.Core;
using Kestrix.GameHost;
using Kestrix.GameHost.Fake;
using Kestrix.Logging;

namespace Client.Showcase;

/// <summary>A space on a server in this process, for scripts that want to see who sees whom there. Walkers are numbered from 1.</summary>
public sealed class SightField {
    readonly List<SightWalker> walkers = [];
    readonly FakeServer server;
    readonly BaseSpace space;
    readonly FrameworkUse framework;
    bool isClosed;

    public SightField() {
        framework = new(LogLevel.Warning, LogType.None);
        server = HostAPI.CreateFakeServer(new GameServerOptions { DisableFakeServerNoise = true }).Server;
        space = server.GameServer.CreateEntity<BaseSpace>(nameof(BaseSpace));
    }

    /// <summary>Somebody begins to see another one, or no longer does.</summary>
    public event Action<int, int, bool>? Seen;

    /// <summary>Somebody comes in, who sees nobody yet. Returns the number.</summary>
    public int Enter(float x, float z) {
        SightWalker walker = server.GameServer.CreateEntity<SightWalker>(nameof(SightWalker));
        walkers.Add(walker);
        (walker.Number, walker.Sees) = (walkers.Count, (who, whom, sees) => Seen.Tell(who, whom, sees));
        space.Enter(walker, x, 0, z, 0, 0, 0);
        return walker.Number;
    }

    public void Move(int number, float x, float z) => walkers[number - 1].ChangeTransform(x, 0, z, 0, 0, 0, true);

    /// <summary>From now on the walker sees so many metres far, to each side.</summary>
    public void Look(int number, float metres) {
        SightWalker walker = walkers[number - 1];
        if (walker.Looks) walker.SetAOIRadius(metres);
        else walker.AddAOI("primary", metres);
        walker.Looks = true;
    }

    public void Close() {
        if (isClosed) return;
        (isClosed, Seen) = (true, null);
        server.Shutdown();
        framework.Dispose();
    }
}
