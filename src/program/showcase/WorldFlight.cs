using System.Numerics;
using Client.Base;
using Client.Stage;
using Engine;
using Engine.Graphics;
using Engine.Maths;
using Engine.Scenes;

namespace Client.Showcase;

/// <summary>A level that streams round a place that scripts move about, and what that costs.</summary>
public sealed partial class WorldFlight : Component {
    const int Blocks = 4096, BlockBytes = 8192,
        MostFrames = 100_000, AfterWork = 20,           // frames in which what has gone is cleared away
        RingWidth = 4;                                  // lines

    readonly ShowcaseFiles files = new();
    readonly float[] frames = new float[MostFrames];
    StreamingWorldView? view;
    int count, still;
    volatile int memory;
    double nextMemory;
    double last;
    long allocated, quietBytes, startMemory;
    (int, int, int, int) stats;

    /// <summary>The scene with the level.</summary>
    [Stored] public string Level { get; set; } = "";

    /// <summary>The world is there round it.</summary>
    public Vector3 Place { get; set; }

    static StreamingWorld? World => WorldStreamFacade.Instance.World is { IsInitialized: true } world ? world : null;

    public bool IsThere => World != null;
    public int Loaded => World?.CollectSectorStats.Loaded ?? 0;
    public int Loading => World?.CollectSectorStats.Loading ?? 0;
    /// <summary>Megabytes of the whole program, asked for once a second.</summary>
    public int Memory {
        get {
            if (Time.Real >= nextMemory) {
                nextMemory = Time.Real + 1;
                Task.Run(() => memory = (int)(Environment.WorkingSet >> 20));        // the system takes its time to tell, which isn't the flight's
            }
            return memory;
        }
    }

    /// <summary>How far round the place a layer is there, in metres; 0 before it is known.</summary>
    public float RangeOf(int layer) => view?.GetLayerViewRange(layer) ?? 0;

    /// <summary>Draws a ring as far as a layer is there, as high as the place.</summary>
    public void DrawRing(int layer, Colour colour) {
        float range = RangeOf(layer);
        for (int i = 0; i < RingWidth; i++, range -= 0.15f) UT_DebugDraw.DrawFanRing(Place, range, range, Vector3.UnitZ, 360, colour, fullSegmentCount: 90);
    }

    /// <summary>Draws what the fine pages of stored light show of the ground, as high as the place.</summary>
    public void DrawLight() {
        if (World?.TerrainLightmapManager is not { LightmapVTLoaders: [{ IsInited: true } pages, ..], TerrainGridInfo.terrainRectBounds: var ground }) return;
        var area = pages.GetTerrainLoadedUV();
        var low = new Vector3(ground.X + area.X * ground.Width, Place.Y, ground.Y + area.Y * ground.Height);
        var high = new Vector3(ground.X + area.Z * ground.Width, Place.Y, ground.Y + area.W * ground.Height);
        var centre = (low + high) / 2;
        DebugDraw.Box(new(centre, (high - low) / 2), LevelStreamingDebugUtilities.DebugColors[1]);
    }

    /// <summary>From here on frames count.</summary>
    public void Begin() {
        // New objects shall lie where others were, as in a game that has run for a while: memory that nobody has had yet can take longer than all the rest.
        for (int i = 0; i < Blocks; i++) GC.KeepAlive(new byte[BlockBytes]);
        GC.Collect();
        (count, quietBytes, startMemory, last) = (0, 0, Environment.WorkingSet, 0);
    }

    /// <summary>What they were like since then.</summary>
    public void Tell() {
        if (count == 0) return;
        var all = frames.AsSpan(0, count);
        all.Sort();
        GC.Collect();
        Log.Tell($"{count} frames: half of them take {all[count / 2] * 1000:F2} ms of a processor or less, the longest {all[^1] * 1000:F2} ms; "
            + $"streaming made {quietBytes} bytes of new objects in a frame without a new sector; "
            + $"{startMemory >> 20} MB before, {Environment.WorkingSet >> 20} MB after");
    }

    protected override void OnStart() => StartRoutine(files.Open());

    protected override void OnUpdate() {
        long before = GC.GetAllocatedBytesForCurrentThread();
        files.Update();
        allocated = GC.GetAllocatedBytesForCurrentThread() - before;
        if (files.IsReady && view == null) Enter();
        if (World == null) return;
        if (last > 0 && count < MostFrames) frames[count++] = (float)(OwnTime.Now - last);
        last = OwnTime.Now;
    }

    // Once more than needed, and with all sectors looked at, whether the place has moved on or not.
    protected override void OnLateUpdate() {
        if (World is not { } world) return;
        long before = GC.GetAllocatedBytesForCurrentThread();
        WorldStreamFacade.Instance.LateUpdate(true, null);
        allocated += GC.GetAllocatedBytesForCurrentThread() - before;
        var now = world.CollectSectorStats;
        still = now == stats && now.Loading == 0 ? still + 1 : 0;
        stats = now;
        if (still > AfterWork) quietBytes = Math.Max(quietBytes, allocated);
    }

    void Enter() {
        view = WorldStreamFacade.Instance.CreateView(true);
        view.ViewPositionFunc = () => Place;
        Scene.Load(Level, SceneMode.Add)?.Finish();
    }

    // The world gives back what it has before there are no files any more.
    protected override void OnDestroyed() {
        WS_WorldStreamProxy.Uninit();
        if (view != null) WorldStreamFacade.Instance.DestroyView(view);
        files.Close();
    }
}
