using System.Runtime.InteropServices;
using System.Runtime.Intrinsics;
using Engine.Scenes;

namespace Engine.Effects;

/// <summary>Where new particles begin, and which way they go.</summary>
public enum EmitterShape {
    /// <summary>On a disc, along Z, spread by the angle.</summary>
    Cone,
    /// <summary>On a ball, outwards.</summary>
    Sphere,
    /// <summary>In a box, along Z.</summary>
    Box
}

/// <summary>Makes particles and moves them: fire, rain, sparks. A <see cref="ParticleRenderer"/> on its object shows them.</summary>
public sealed partial class ParticleEmitter : Component {
    const float EarthGravity = 9.81f;
    const int LookUps = 64;
    const int MostSteps = 5000;                         // of one jump in time; a longer one has longer steps

    static readonly List<ParticleEmitter> all = [], gathered = [];
    static uint made;

    readonly float[] sizes = new float[LookUps];
    readonly Colour[] colours = new Colour[LookUps];
    readonly uint seed = ++made * 2654435761;
    readonly RandomSource random = new(1);
    Particle[] particles = [];
    double time;                                        // in the cycle, below 0 during the delay
    float due;                                          // part of a particle
    bool isEmitting, isPaused;
    Vector3 lastPlace;

    /// <summary>Seconds of one cycle.</summary>
    [Stored] public float Duration { get; set => field = Math.Max(0.01f, Calc.Finite(value, field)); } = 5;
    /// <summary>Begins again after each cycle.</summary>
    [Stored] public bool Loops { get; set; } = true;
    /// <summary>Seconds before the first cycle.</summary>
    [Stored] public float StartDelay { get; set => field = Calc.Finite(value, field); }
    /// <summary>Plays whenever it is enabled.</summary>
    [Stored] public bool PlayOnEnable { get; set; } = true;
    /// <summary>Begins as if a cycle had passed.</summary>
    [Stored] public bool Prewarm { get; set; }
    /// <summary>How fast its time runs.</summary>
    [Stored] public float Speed { get; set => field = Calc.Finite(value, field); } = 1;
    /// <summary>No more than these live at once.</summary>
    [Stored] public int MaxParticles { get; set; } = 1000;
    /// <summary>False: no new particles.</summary>
    [Stored] public bool Emits { get; set; } = true;
    /// <summary>Particles a second.</summary>
    [Stored] public float Rate { get; set => field = Calc.Finite(value, field); } = 10;
    /// <summary>So many at once, as each cycle begins.</summary>
    [Stored] public int Burst { get; set; }
    /// <summary>Where particles begin, and which way they go.</summary>
    [Stored] public EmitterShape Shape { get; set; }
    /// <summary>How large the shape is.</summary>
    [Stored] public Vector3 ShapeSize { get; set; }
    /// <summary>Of the cone, from its axis, in degrees.</summary>
    [Stored] public float Angle { get; set; } = 25;
    /// <summary>Particles stay behind when the emitter moves.</summary>
    [Stored] public bool WorldSpace { get; set; }
    /// <summary>Seconds; each particle draws a value between the two.</summary>
    [Stored] public Vector2 Lifetime { get; set; } = new(5);
    /// <summary>Metres a second, between two values.</summary>
    [Stored] public Vector2 StartSpeed { get; set; } = new(5);
    /// <summary>Metres, between two values.</summary>
    [Stored] public Vector2 StartSize { get; set; } = new(1);
    /// <summary>Degrees, between two values.</summary>
    [Stored] public Vector2 StartAngle { get; set; }
    /// <summary>Degrees a second, between two values.</summary>
    [Stored] public Vector2 Spin { get; set; }
    /// <summary>1: that of the earth.</summary>
    [Stored] public float Gravity { get; set; }
    /// <summary>The colour of all particles, before what their life makes of it.</summary>
    [Stored] public Colour Colour { get; set; } = Colour.White;
    /// <summary>A factor over the life, from 0 to 1.</summary>
    [Stored] public Curve? SizeOverLife { get; set; }
    /// <summary>A factor over the life, from 0 to 1.</summary>
    [Stored] public Gradient? ColourOverLife { get; set; }
    /// <summary>Columns and rows of a sprite sheet, read from its upper left corner.</summary>
    [Stored] public Vector2Int Sheet { get; set; }
    /// <summary>How often the sheet runs through in a life; 0: each particle keeps one picture.</summary>
    [Stored] public float SheetCycles { get; set; } = 1;
    /// <summary>Particles leave trails, drawn with the renderer's second material.</summary>
    [Stored] public bool Trails { get; set; }
    /// <summary>Seconds that a trail lasts.</summary>
    [Stored] public float TrailTime { get; set; } = 0.3f;

    /// <summary>From <see cref="Play"/> to a pause, a stop or the end of its last particle.</summary>
    public bool IsPlaying { get; private set; }

    /// <summary>Nothing lives and nothing will come.</summary>
    public bool IsStopped => !isEmitting && Count == 0 && LivingTrails is not { IsEmpty: false };

    /// <summary>Living particles.</summary>
    public int Count { get; private set; }

    internal ReadOnlySpan<Particle> Particles => particles.AsSpan(0, Count);
    internal ParticleTrails? LivingTrails { get; private set; }

    /// <summary>A box in the world around everything that lives.</summary>
    internal Bounds WorldBounds { get; private set; }

    /// <summary>Rises with each step.</summary>
    internal int Version { get; private set; }

    /// <summary>A canvas shows it instead of its renderer.</summary>
    internal ParticleGraphic? Shower;

    // ---- control; below: also the emitters below it ----

    /// <summary>Goes on after a pause, begins a new cycle after a stop or the end, and else does nothing.</summary>
    public void Play(bool below = true) => Each(below, static e => {
        if (!e.EnabledInTree) return;
        if (e.isPaused) e.Resume();
        else if (!e.isEmitting) e.Begin(clears: false);
    });

    /// <summary>Goes on after a pause, and else does nothing.</summary>
    internal void Resume() { if (isPaused) (isPaused, IsPlaying) = (false, true); }

    /// <summary>Holds everything as it is.</summary>
    public void Pause(bool below = true) => Each(below, static e => { if (!e.IsStopped) (e.isPaused, e.IsPlaying) = (true, false); });

    /// <summary>No new particles; the living ones run out, or go at once.</summary>
    public void Stop(bool below = true, bool clear = false) {
        Each(below, static e => (e.isEmitting, e.isPaused, e.IsPlaying) = (false, false, false));
        if (clear) Clear(below);
    }

    /// <summary>Takes away all living particles.</summary>
    public void Clear(bool below = true) => Each(below, static e => { e.Count = 0; e.LivingTrails?.Clear(); e.Version++; });

    /// <summary>Moves on in even steps and leaves it paused. A restart draws the same random numbers every time.</summary>
    public void Simulate(float seconds, bool below = true, bool restart = true) {
        var emitters = Gather(below);
        foreach (var e in emitters) {
            if (restart) e.Begin(prewarm: false); else if (e.isPaused) e.isPaused = false;
            e.Run(seconds);
            (e.isPaused, e.IsPlaying) = (true, false);
        }
        emitters.Clear();
    }

    // ---- a step ----

    internal static void StepAll(float delta) {
        for (int i = 0; i < all.Count; i++) {
            var e = all[i];
            if (e.isPaused || e.IsStopped) continue;
            try { e.Advance(e.Skip((double)delta * e.Speed)); } catch (Exception x) { Log.Exception(x, e); }
        }
    }

    internal static void Forget() { all.Clear(); made = 0; }

    /// <inheritdoc/>
    protected override void OnEnabled() {
        all.Add(this);
        if (PlayOnEnable) Begin();
    }

    /// <inheritdoc/>
    protected override void OnDisabled() {
        all.Remove(this);
        (isEmitting, isPaused, IsPlaying, Count) = (false, false, false, 0);
        LivingTrails?.Clear();
    }

    // What still lives runs out beside the new ones, unless it is to be as at the start.
    void Begin(bool prewarm = true, bool clears = true) {
        random.State = seed;
        (time, due, isEmitting, isPaused, IsPlaying) = (-StartDelay, 0, true, false, true);
        if (clears) {
            Count = 0;
            LivingTrails?.Clear();
        }
        lastPlace = Transform.Position;
        if (prewarm && Prewarm && Loops) Run(Duration);
    }

    void Run(double seconds) {
        seconds = Skip(seconds);
        int steps = (int)Math.Clamp(Math.Ceiling(seconds / Time.FixedDelta - 0.001), 0, MostSteps);
        for (int i = 0; i < steps; i++) Advance((float)(seconds / steps));
    }

    // Of a long time only the end needs to be played: what began before is gone by then. Gives what is left.
    float Skip(double seconds) {
        double seen = 1.0 + Math.Max(Math.Max(Lifetime.X, Lifetime.Y), 0) + (Trails ? Math.Max(TrailTime, 0) : 0);
        if (!(seconds > seen)) return (float)Calc.Finite(seconds, 0);
        time += seconds - seen;
        if (Loops && time > 0) time %= Duration;
        Count = 0;
        LivingTrails?.Clear();
        return (float)seen;
    }

    void Advance(float delta) {
        if (delta <= 0) return;
        Version++;
        var world = Transform.LocalToWorld;
        var pull = new Vector3(0, -EarthGravity * Gravity * delta, 0);
        if (!WorldSpace && Gravity != 0) pull = Transform.WorldToLocal.Direction(pull);
        var span = particles.AsSpan(0, Count);
        var reach = new Reach();
        // Four numbers at once: the fourth is the first of the next member, and stays as it is.
        var (fall, step) = (Vector128.Create(pull.X, pull.Y, pull.Z, 0), Vector128.Create(delta, delta, delta, 0));
        int kept = 0;
        for (int i = 0; i < span.Length; i++) {
            ref var p = ref span[i];
            if (!((p.Age += delta) < p.Lifetime)) { LivingTrails?.End(p.Trail); continue; }
            var speed = Vector128.LoadUnsafe(ref p.Velocity.X) + fall;
            var place = Vector128.LoadUnsafe(ref p.Position.X) + speed * step;
            place.StoreUnsafe(ref p.Position.X);
            speed.StoreUnsafe(ref p.Velocity.X);
            p.Angle += p.Spin * delta;
            reach.Add(place, speed, p.Size);
            if (kept != i) span[kept] = p;
            kept++;
        }
        Count = kept;
        if (isEmitting) Emit(delta, world);
        if (Trails) (LivingTrails ??= new()).Follow(this, world, Time.Game);
        else if (LivingTrails != null) {
            LivingTrails = null;
            foreach (ref var p in particles.AsSpan(0, Count)) p.Trail = -1;
        }
        for (; kept < Count; kept++) {                  // the new ones
            ref var p = ref particles[kept];
            reach.Add(p.Position.AsVector128(), p.Velocity.AsVector128(), p.Size);
        }
        Measure(world, reach);
        lastPlace = new(world.C3.X, world.C3.Y, world.C3.Z);
        if (!isEmitting && Count == 0) IsPlaying = false;
    }

    void Emit(float delta, in Matrix4 world) {
        double begin = time;
        time += delta;
        if (time < 0) return;
        double active = Math.Min(delta, time), bursts = begin <= 0 ? 1 : 0;
        if (time >= Duration) {
            if (Loops) {
                bursts += Math.Floor(time / Duration);
                time %= Duration;
            } else {
                active -= time - Duration;
                isEmitting = false;
            }
        }
        int room = MaxParticles - Count;
        if (!Emits || room <= 0) return;
        due = (float)Math.Min(due + Math.Max(0, active) * Rate, room);
        int steady = Math.Max(0, (int)due), burst = (int)Math.Clamp(bursts * Burst, 0, room), count = Math.Min(steady + burst, room);
        due -= steady;
        if (count <= 0) return;
        if (Count + count > particles.Length) Array.Resize(ref particles, Math.Max(16, (int)BitOperations.RoundUpToPowerOf2((uint)(Count + count))));
        for (int i = 0; i < count; i++) particles[Count++] = Make(world, i < burst ? 1 : (i - burst + random.Range(0f, 1f)) / Math.Max(1, steady), delta);
    }

    // Part: when within the step it began; so a fast emitter leaves an even band.
    Particle Make(in Matrix4 world, float part, float delta) {
        var (place, way) = Start();
        var p = new Particle {
            Position = place, Velocity = way * random.Range(StartSpeed.X, StartSpeed.Y), Lifetime = random.Range(Lifetime.X, Lifetime.Y),
            Size = new(random.Range(StartSize.X, StartSize.Y)),
            Angle = random.Range(StartAngle.X, StartAngle.Y), Spin = random.Range(Spin.X, Spin.Y), Seed = (uint)random.Range(0, int.MaxValue), Trail = -1,
        };
        if (WorldSpace) {
            var now = new Vector3(world.C3.X, world.C3.Y, world.C3.Z);
            p.Position = world.Point(p.Position) - (now - lastPlace) * (1 - part);
            p.Velocity = world.Direction(p.Velocity);
            p.Size *= Widths(world);
        }
        p.Age = delta * (1 - part);
        p.Position += p.Velocity * p.Age;
        return p;
    }

    (Vector3 Place, Vector3 Way) Start() {
        switch (Shape) {
            case EmitterShape.Sphere: {
                Vector3 way;
                do way = new(random.Range(-1f, 1f), random.Range(-1f, 1f), random.Range(-1f, 1f)); while (way.LengthSquared() is > 1 or < 0.0001f);
                if (ShapeSize != default) way *= new Vector3(ShapeSize.X != 0 ? 1 : 0, ShapeSize.Y != 0 ? 1 : 0, ShapeSize.Z != 0 ? 1 : 0);
                way = way.Normalized();
                return (way * ShapeSize / 2, way);
            }
            case EmitterShape.Box:
                return (new Vector3(random.Range(-0.5f, 0.5f), random.Range(-0.5f, 0.5f), random.Range(-0.5f, 0.5f)) * ShapeSize, Vector3.UnitZ);
            default: {
                float turn = random.Range(0f, MathF.Tau), far = MathF.Sqrt(random.Range(0f, 1f)), tilt = Angle * far * (MathF.PI / 180);
                var (side, up) = MathF.SinCos(turn);
                var (out_, ahead) = MathF.SinCos(tilt);
                return (new Vector3(up * far, side * far, 0) * ShapeSize / 2, new(up * out_, side * out_, ahead));
            }
        }
    }

    // ---- for those who draw ----

    /// <summary>The factors over the life as tables, for this moment: only where one of its particles is.</summary>
    internal void Look(out ReadOnlySpan<float> sizeAt, out ReadOnlySpan<Colour> colourAt) {
        ulong used = 0;
        foreach (ref readonly var p in Particles) used |= 1ul << TableAt(p);
        for (; used != 0; used &= used - 1) {
            int i = BitOperations.TrailingZeroCount(used);
            float at = i / (LookUps - 1f);
            sizes[i] = SizeOverLife?.At(at) ?? 1;
            var c = ColourOverLife?.At(at) ?? Colour.White;
            colours[i] = new(c.R * Colour.R, c.G * Colour.G, c.B * Colour.B, c.A * Colour.A);
        }
        sizeAt = sizes;
        colourAt = colours;
    }

    internal static int TableAt(in Particle p) => Math.Clamp((int)(p.Age / p.Lifetime * (LookUps - 1) + 0.5f), 0, LookUps - 1);

    internal Rect PictureOf(in Particle p) {
        int across = Math.Max(1, Sheet.X), down = Math.Max(1, Sheet.Y), pictures = across * down;
        if (pictures == 1) return new(0, 0, 1, 1);
        int at = SheetCycles <= 0 ? (int)(p.Seed % (uint)pictures) : (int)(p.Age / p.Lifetime * SheetCycles * pictures) % pictures;
        return new(at % across / (float)across, 1 - (at / across + 1) / (float)down, 1f / across, 1f / down);
    }

    /// <summary>How much an object widens what lies flat in its picture.</summary>
    internal static Vector2 Widths(in Matrix4 world) { var s = world.Scale; return new(s.X, s.Y); }

    // How far the particles lie apart, and how large they look at most.
    struct Reach() {
        Vector128<float> low = Vector128.Create(float.MaxValue), high = Vector128.Create(float.MinValue);
        public float Size;
        public readonly Vector3 Low => low.AsVector3();
        public readonly Vector3 High => high.AsVector3();

        public void Add(Vector128<float> place, Vector128<float> speed, Vector2 size) {
            low = Vector128.MinNative(low, place);
            high = Vector128.MaxNative(high, place);
            Size = float.MaxNative(Size, float.MaxNative(size.X, size.Y) + speed.AsVector3().LengthSquared() * 0.01f);
        }
    }

    void Measure(in Matrix4 world, in Reach reach) {
        if (Count == 0 && LivingTrails is not { IsEmpty: false }) { WorldBounds = new(lastPlace, default); return; }
        var box = Count == 0 ? new Bounds(lastPlace, default)
            : new Bounds((reach.Low + reach.High) / 2, (reach.High - reach.Low) / 2 + new Vector3(reach.Size));
        if (!WorldSpace && Count > 0) box = box.Transformed(world);
        WorldBounds = LivingTrails?.Around(box) ?? box;
    }

    void Each(bool below, Action<ParticleEmitter> what) {
        var emitters = Gather(below);
        foreach (var e in emitters) what(e);
        emitters.Clear();
    }

    List<ParticleEmitter> Gather(bool withBelow) {
        if (withBelow) return SceneObject.GetAllBelow(true, gathered);
        gathered.Clear();
        gathered.Add(this);
        return gathered;
    }
}
