using System.Text;
using Engine.Scenes;

namespace Engine.Motion;

/// <summary>Poses the transforms below its object, in every frame, seen or not. Without anything to play it costs nothing.</summary>
public partial class Animator : Component, IRenewed {
    readonly StateSource own;
    readonly BoundBones bones = new();
    MotionSource? source;

    /// <summary>Made by its object.</summary>
    public Animator() => source = own = new(this);

    /// <summary>Plays this when it has no controller. Setting it starts from the beginning.</summary>
    [Stored] public MotionClip? Clip { get; set { field = value; own.Begin(); } }

    /// <summary>A table of named states. Setting it starts from the beginning.</summary>
    [Stored] public MotionController? Controller { get; set { field = value; own.Begin(); } }

    /// <summary>A factor; 0 holds the picture.</summary>
    [Stored] public float Speed { get; set => field = Calc.Finite(value, field); } = 1;

    // ---- playing ----

    /// <summary>Plays a state on every layer that has it, from a moment of its clip (0 to 1). It comes in over some seconds.</summary>
    public void Play(string state, float at = 0, float fade = 0) {
        if (!TryPlay(IdOf(state), -1, at, fade) && Controller.Alive()) Controller.Expect(state, this);
    }

    /// <summary>Plays a state by its id on one layer; -1 means every layer that has it. Unknown states are ignored.</summary>
    public void Play(int state, int layer = -1, float at = 0, float fade = 0) => TryPlay(state, layer, at, fade);

    bool TryPlay(int state, int layer, float at, float fade) {
        MainThread.Check();
        if (!own.Play(state, layer, at, fade)) return false;
        source = own;
        return true;
    }

    /// <summary>Plays any clip, with or without a controller.</summary>
    public void Play(MotionClip clip, float at = 0, float fade = 0) {
        MainThread.Check();
        own.Play(clip, at, fade);
        source = own;
    }

    /// <summary>Whether the controller has a state on a layer.</summary>
    public bool HasState(int state, int layer = 0) => Controller.Alive() && Controller.Find(state, layer) != null;

    /// <summary>The layers of the controller.</summary>
    public int LayerCount => Controller.Alive() ? Controller.LayerCount : 0;

    /// <summary>Sets a parameter that states show their moments by.</summary>
    public void SetFloat(string parameter, float value) => SetFloat(IdOf(parameter), value);
    /// <summary>Sets a parameter, by its id, that states show their moments by.</summary>
    public void SetFloat(int parameter, float value) => own.Floats[parameter] = value;

    /// <summary>Sets a parameter that states play by.</summary>
    public void SetBool(string parameter, bool value) => SetBool(IdOf(parameter), value);
    /// <summary>Sets a parameter, by its id, that states play by.</summary>
    public void SetBool(int parameter, bool value) => own.Switch(parameter, value);

    /// <summary>The number of a state or parameter. It never changes, so content may store it.</summary>
    public static int IdOf(string name) {
        if (name.Length == 0) return 0;
        Span<byte> bytes = name.Length <= 128 ? stackalloc byte[name.Length * 3] : new byte[name.Length * 3];
        uint hash = 2166136261;
        foreach (byte b in bytes[..Encoding.UTF8.GetBytes(name, bytes)]) hash = (hash ^ b) * 16777619;
        return (int)hash;
    }

    /// <summary>What plays has passed one of its events: what that calls, and its argument.</summary>
    public event Action<string, int>? Passed;

    internal void Tell(ClipEvent e) {
        bool isHeard = SceneObject.Call(e.Method, e.Boxed) || Passed != null;
        Passed.Tell(e.Method, e.Argument, this);
        if (isHeard || e.HasWarned) return;
        e.HasWarned = true;
        Log.Warning($"Nobody hears the event \"{e.Method}\" of a motion: no component of \"{Name}\" has such a method, "
            + "and nobody listens to Animator.Passed", this);
    }

    // ---- what poses it ----

    /// <summary>Does what the members above say; can also be mixed with others.</summary>
    public MotionSource OwnSource => own;

    /// <summary>What poses it: at first its own source. None: nothing does, and its pose stays.</summary>
    public MotionSource? Source { get => source.Alive() ? source : null; set => source = value; }

    /// <summary>None: it moves on by itself.</summary>
    public MotionGraph? Graph {
        get;
        set {
            MainThread.Check();
            if (field == value) return;
            field?.Remove(this);
            field = value;
            if (value.Alive()) value.Add(this);
        }
    }

    /// <summary>Moves on by so many seconds and poses now.</summary>
    public void Evaluate(float delta) {
        MainThread.Check();
        Move(delta);
        MotionPart.Round.CallEvents();
    }

    /// <summary>Looks for the transforms of its clips and the bones of its meshes again: after objects were added below, or renamed.</summary>
    public void Rebind() {
        MainThread.Check();
        bones.Forget();
        var skinned = MotionPart.SkinnedBelow;
        foreach (var mesh in SceneObject.GetAllBelow(includeInactive: true, skinned)) mesh.FindBones();
        skinned.Clear();
    }

    /// <summary>The events that this passes wait until everything is posed.</summary>
    internal void Move(float delta) {
        if (!source.Alive()) return;
        var round = MotionPart.Round;
        delta = Calc.Finite(delta, 0);
        round.Begin(this, delta);
        source.Play((double)delta * Speed, 1, round);
        ShowRound();
    }

    /// <summary>Poses it with what the round has gathered for it.</summary>
    internal void ShowRound() { if (MotionPart.Round.Parts.Count > 0) bones.Pose(this, MotionPart.Round); }

    void IRenewed.Renew() {
        (source, Graph) = (own, null);
        own.Renew();
    }

    /// <inheritdoc/>
    protected override void OnEnabled() => MotionPart.Animators.Add(this);

    // Not when it is enabled: whoever woke before it may have begun something by then.
    /// <inheritdoc/>
    protected override void OnDisabled() {
        own.Leave();
        MotionPart.Animators.Remove(this);
    }

    /// <inheritdoc/>
    protected override void OnDestroyed() => Graph = null;
}
