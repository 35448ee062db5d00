using System.Collections.Concurrent;
using System.Diagnostics;
using SDL;
using Silk.NET.OpenGL;

namespace Engine.Graphics;

/// <summary>
/// Without a graphics card the driver translates each program for the processor when it is first drawn with, and again for textures, targets and states of
/// another kind: some tenths of a second each, one after the other on the thread that draws. So what is new is drawn once beside the frames, or all that
/// a list of commands has of it beside each other: on threads with connections of their own, without a pixel. The driver keeps on disk what comes of it,
/// and the main thread finds it there. They share nothing with the main connection, not even the programs, but get copies: the driver notes what it has
/// translated in the program itself, and ends the process when two threads do that at a time.
/// </summary>
internal sealed unsafe class Translations(GL gl, SDL_Window* shown, SDL_GLContextState* main) {
    const int MostThreads = 7, MostBeside = 3, IdleMs = 2000;

    /// <summary>All that the translation for a kind of draws depends on.</summary>
    public readonly record struct Order(
        int Kind, byte[] Program, (int Unit, TextureKind Kind)[] Textures, VertexArray Vertices, int Stride, PrimitiveType Shape,
        RenderState State, DrawMask Mask, TargetKind Target);

    readonly List<Connection> connections = [];
    readonly List<Order> found = [];
    readonly ConcurrentDictionary<int, bool> known = [];                    // kinds of draws, and whether they were translated beside
    BlockingCollection<Order> wanted = [];
    int waiting;                                        // those that nobody has done yet
    long lastUse;

    /// <summary>Whether nobody has drawn this kind or asked for its translation.</summary>
    public bool IsNew(int kind) => !known.ContainsKey(kind);

    /// <summary>One of those for the next <see cref="Run"/>.</summary>
    public void Add(in Order order) { if (known.TryAdd(order.Kind, false)) found.Add(order); }

    /// <summary>Translates all that were added, and waits for it.</summary>
    public void Run() {
        if (found.Count > 1 && Open() && connections.Count > 1) {           // one alone is quicker where it is drawn
            foreach (var order in found) Send(order);
            while (found.Exists(order => !IsReady(order.Kind))) Thread.Sleep(1);
        }
        found.Clear();
    }

    /// <summary>Whether this kind was translated beside the frames.</summary>
    public bool IsReady(int kind) => known.TryGetValue(kind, out bool isReady) && isReady;

    /// <summary>Few enough are being translated for one more.</summary>
    public bool IsFree => Volatile.Read(ref waiting) < MostBeside;

    /// <summary>Some are being translated.</summary>
    public bool IsBusy => Volatile.Read(ref waiting) > 0;

    /// <summary>Has one translated beside the frames.</summary>
    public void Begin(in Order order) {
        bool isOpen = Open();
        known[order.Kind] = !isOpen;                    // then the first draw will wait for it
        if (isOpen) Send(order);
    }

    void Send(in Order order) {
        Interlocked.Increment(ref waiting);
        lastUse = Stopwatch.GetTimestamp();
        wanted.Add(order);
    }

    // The main connection is in use again afterwards.
    bool Open() {
        if (connections.Count > 0) return true;
        int count = Math.Min(Environment.ProcessorCount - 1, MostThreads);
        while (connections.Count < count && Connection.Open(shown, main, shares: false) is { } connection) connections.Add(connection);
        foreach (var connection in connections) connection.Run("Translations", Work);
        return connections.Count > 0;
    }

    void Work(Connection connection) {
        var hand = connection.Use() ? new Hand(gl) : null;
        foreach (var order in wanted.GetConsumingEnumerable()) {
            try { hand?.Draw(order); } catch (Exception e) { Log.Exception(e); }
            known[order.Kind] = true;
            Interlocked.Decrement(ref waiting);
        }
        connection.Leave();
    }

    /// <summary>
    /// After a while without any the connections go, and with them what the driver has kept for each: some hundred megabytes. That takes a few hundredths
    /// of a second, a part of a frame without a graphics card.
    /// </summary>
    public void EndFrame() {
        if (connections.Count == 0 || IsBusy || Stopwatch.GetElapsedTime(lastUse).TotalMilliseconds < IdleMs) return;
        Close();
        SystemMemory.GiveBack();
    }

    public void Close() {
        while (wanted.TryTake(out _)) Interlocked.Decrement(ref waiting);
        while (IsBusy) Thread.Sleep(1);
        wanted.CompleteAdding();
        foreach (var connection in connections) connection.Close();
        connections.Clear();
        wanted.Dispose();
        wanted = [];
    }

    sealed class Hand : GlState {
        const int Apart = 4096;                         // bytes between kinds of vertex data: the driver joins those that lie closer

        readonly Dictionary<TargetKind, uint> targets = [];
        readonly Dictionary<TextureKind, uint> textures = [];
        readonly GpuFences fences;
        readonly uint vertices;

        public Hand(GL gl) {
            (Gl, fences) = (gl, new(gl, isSoftware: true));
            SetOnce();
            vertices = gl.CreateBuffer();
            gl.NamedBufferStorage(vertices, (Mesh.Kinds + 3) * Apart, null, BufferStorageMask.None);
        }

        // All corners lie at one place.
        public void Draw(in Order order) {
            uint program = Gl.CreateProgram();
            if (!ProgramCache.Fill(Gl, program, order.Program)) { Gl.DeleteProgram(program); return; }        // it is translated when it is drawn with
            if (!targets.TryGetValue(order.Target, out uint target)) targets.Add(order.Target, target = order.Target.Make(Gl));
            Gl.BindFramebuffer(FramebufferTarget.Framebuffer, target);
            foreach (var (unit, kind) in order.Textures) {
                if (!textures.TryGetValue(kind, out uint texture)) textures.Add(kind, texture = kind.Make(Gl));
                UseTexture(unit, texture);
            }
            UseState(order.State, order.Mask, isMirrored: false);
            var array = order.Vertices.From(vertices, Apart);
            array.Use(this, new(vertices, 0, 1), order.Stride);
            EvenFilters();
            Gl.UseProgram(program);
            Gl.DrawArrays(order.Shape, 0, 3);
            array.Delete(this);
            Gl.DeleteProgram(program);                  // once the next one is in use
            fences.Hold();
        }
    }
}
