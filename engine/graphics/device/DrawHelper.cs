using SDL;

namespace Engine.Graphics;

/// <summary>
/// Draws beside the main thread. Without a graphics card the driver works out all corners of a connection on the thread that draws, and lets it wait
/// while the other cores fill the pixels: several connections do the first side by side, and while others do the second.
/// </summary>
internal sealed unsafe class DrawHelper {
    readonly Connection connection;
    readonly SemaphoreSlim begin = new(0), shown = new(0);
    Action<DrawHelper>? work;
    volatile bool isEnding;

    DrawHelper(Connection connection) => this.connection = connection;

    public GlContext Context { get; private set; } = null!;

    /// <summary>What it has drawn of its turn is in the picture.</summary>
    public void WaitUntilShown() => shown.Wait();

    /// <summary>One for each two cores, the main thread counted; none when the driver doesn't let other threads draw.</summary>
    public static DrawHelper[] Start(GlContext main, SDL_Window* window, SDL_GLContextState* context) {
        int count = main.IsSoftware && !Gpu.IsIdle ? Math.Min(GlContext.MostConnections, Environment.ProcessorCount / 2) - 1 : 0;
        var helpers = new List<DrawHelper>();
        while (helpers.Count < count && Connection.Open(window, context) is { } connection) helpers.Add(new(connection));
        for (int i = 0; i < helpers.Count; i++) {
            var (helper, number) = (helpers[i], i + 1);
            helper.connection.Run("Draws", _ => helper.Work(main, number));
        }
        foreach (var helper in helpers) helper.shown.Wait();
        if (helpers.TrueForAll(static h => h.Context != null)) return [.. helpers];
        foreach (var helper in helpers) helper.Close();
        Log.Info("The driver lets one thread draw: pictures come more slowly");
        return [];
    }

    /// <summary>On its own thread and connection, until all of it is in the picture.</summary>
    public void Begin(Action<DrawHelper> work) {
        this.work = work;
        begin.Release();
    }

    void Work(GlContext main, int number) {
        bool isThere = connection.Use();
        if (isThere) Context = GlContext.Beside(main, number);
        shown.Release();
        while (isThere) {
            begin.Wait();
            if (isEnding) break;
            Context.BeginTurn();
            try { work!(this); } catch (Exception e) { Log.Exception(e); }
            Context.EndTurn();
            shown.Release();
        }
        if (isThere) connection.Leave();
    }

    public void Close() {
        isEnding = true;
        begin.Release();
        connection.Close();
        begin.Dispose();
        shown.Dispose();
    }
}
