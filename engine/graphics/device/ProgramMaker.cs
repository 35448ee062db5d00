using System.Collections.Concurrent;
using SDL;
using Silk.NET.OpenGL;
using static SDL.SDL3;

namespace Engine.Graphics;

/// <summary>
/// Compiles shaders beside the frames: threads with connections to the driver of their own, which share all objects with the main one. Many
/// drivers that say they do this themselves still take long to read the text of a shader. Nobody waits for the queue: what is
/// needed at once the main thread takes out of it. When nothing more comes for a while, one thread stays.
/// </summary>
internal sealed unsafe class ProgramMaker {
    const int MostThreads = 3, IdleMs = 1000;

    readonly BlockingCollection<ProgramDraft> wanted = new(new ConcurrentQueue<ProgramDraft>());
    readonly ConcurrentQueue<ProgramDraft> urgent = [];
    readonly List<Connection> connections = [];
    readonly GL gl;
    volatile bool isEnding;
    int working;
    int unmade;                                         // drafts in the queue or in somebody's hands

    /// <summary>The driver doesn't take the threads: the main one makes all programs, as it goes.</summary>
    public volatile bool HasFailed;

    ProgramMaker(GL gl) => this.gl = gl;

    /// <summary>None when the driver has no second connection to give. The main one is in use again afterwards.</summary>
    public static ProgramMaker? Start(GL gl, SDL_Window* shown, SDL_GLContextState* main) {
        var maker = new ProgramMaker(gl);
        int count = Math.Clamp(Environment.ProcessorCount / 2, 1, MostThreads);
        while (maker.connections.Count < count && Connection.Open(shown, main, shares: true) is { } connection) maker.connections.Add(connection);
        if (maker.connections.Count == 0) return null;
        maker.working = maker.connections.Count;
        foreach (var connection in maker.connections) connection.Run("Shaders", maker.Work);
        return maker;
    }

    public void Add(ProgramDraft draft) {
        Interlocked.Increment(ref unmade);
        wanted.Add(draft);
    }

    /// <summary>A load waits for one that was added: it comes before those that will only be drawn at some time.</summary>
    public void Hurry(ProgramDraft draft) => urgent.Enqueue(draft);

    void Work(Connection connection) {
        if (!connection.Use()) {
            if (Interlocked.Decrement(ref working) > 0) return;
            HasFailed = true;
            Log.Info($"Shaders are made between the frames, not beside them: {SDL_GetError()}");
            return;
        }
        while ((wanted.TryTake(out var draft, IdleMs) || !MayLeave() && wanted.TryTake(out draft, Timeout.Infinite)) && !isEnding) {
            while (urgent.TryDequeue(out var sooner)) Make(sooner);
            Make(draft);
            if (wanted.Count == 0) gl.ReleaseShaderCompiler();
            Interlocked.Decrement(ref unmade);
        }
        connection.Leave();
        if (!isEnding) MainThread.Post(() => End(connection));
    }

    // The driver then goes through all programs for what it has noted of this connection, so none may be in the making.
    void End(Connection connection) {
        if (Volatile.Read(ref unmade) > 0) MainThread.Post(() => End(connection));
        else if (connections.Remove(connection)) connection.Close();
    }

    void Make(ProgramDraft draft) {
        try { draft.MakeBeside(gl); } catch (Exception e) { Log.Exception(e); }
    }

    // The driver may have refused any of them, so whoever is the last stays.
    bool MayLeave() {
        for (int now = working; now > 1; now = working) if (Interlocked.CompareExchange(ref working, now - 1, now) == now) return true;
        return false;
    }

    /// <summary>After the programs that are being made.</summary>
    public void Stop() {
        isEnding = true;
        wanted.CompleteAdding();
        foreach (var connection in connections) connection.Close();
        connections.Clear();                            // one may have left just now
        wanted.Dispose();
    }
}
