using Engine;
using Engine.Graphics;
using Engine.Scenes;

namespace Client.Stage;

/// <summary>
/// Plays particles that were worked out beforehand, picture by picture. <see cref="EffectPlayerJobSystem"/> moves all players on
/// together and keeps their state while they are enabled; whoever changes one takes the state out and puts it back.
/// </summary>
public abstract partial class BakedParticlePlayer : Component, IRenewed {
    /// <summary>Nothing is shown: an empty picture, or past the last one.</summary>
    public const int Nothing = ushort.MaxValue;

    /// <summary>Of the particles it was made from: 0 billboard, 1 stretched, 2 lying, 3 upright, 4 meshes, 5 none.</summary>
    [Stored] public int RenderMode = 5;
    /// <summary>To what they turn: 0 the picture, 1 the world, 2 their object, 3 the camera, 4 their way.</summary>
    [Stored] public int RenderAlignment;
    [Stored] public int frameCount;
    /// <summary>Seconds.</summary>
    [Stored] public float Duration;
    /// <summary>Seconds of one picture.</summary>
    [Stored] public float switchInterval = 0.05f;
    [Stored] public bool Looping;
    /// <summary>Pictures before this one are shown only once.</summary>
    [Stored] public int LoopingIndex;
    [Stored] public float simulationSpeed = 1;
    [Stored] public bool isPlaying = true;

    public bool isPaused;
    public float switchIntervalAcc;
    public int currentIndex;

    [Kept("its place among all others")] internal int effectPlayerJobSystemIndex = EffectPlayerJobSystem._INDEX_REMOVED;
    [Kept("the same")] internal int billboardJobSystemIndex = EffectPlayerJobSystem._INDEX_REMOVED;
    [Kept("found once, on its object")] protected MeshRenderer? meshRenderer;

    [Kept("it is in there")] EffectPlayerJobSystem? effectPlayerJobSystem;
    [Kept("the same")] BillboardJobSystem? billboardJobSystem;

    public virtual partial void Renew();

    /// <summary>Shows a picture.</summary>
    public virtual void ApplyIndex(int index, bool playing) { }

    // ---- control; with children: also the other players below the parent ----

    /// <summary>Goes on after a pause, begins anew after a stop, and else does nothing.</summary>
    public void Play(bool withChildren) {
        if (Pull() is not { } system) return;
        if (isPaused) isPaused = false;
        else if (!isPlaying) {
            (currentIndex, switchIntervalAcc, isPlaying) = (0, Time.Delta, true);
            if (meshRenderer.Alive()) meshRenderer.Enabled = true;
            ApplyIndex(0, true);                        // not the last picture of the time before
        }
        system.CopyToPlayerSystem(this, effectPlayerJobSystemIndex);
        if (withChildren) Others(static player => player.Play(false));
    }

    public void Pause(bool withChildren) {
        if (Pull() is not { } system) return;
        isPaused = true;
        system.CopyToPlayerSystem(this, effectPlayerJobSystemIndex);
        if (withChildren) Others(static player => player.Pause(false));
    }

    /// <summary>Ends it and shows nothing; there is no other way to stop than 0.</summary>
    public void Stop(bool withChildren, int stopBehavior) {
        if (Pull() is not { } system) return;
        if (stopBehavior != 0) Log.Error($"Unsupported stop behavior of Baked ParticleSystem:{stopBehavior}", this);
        (isPlaying, isPaused, switchIntervalAcc) = (false, false, 0);
        if (meshRenderer.Alive()) meshRenderer.Enabled = false;
        system.CopyToPlayerSystem(this, effectPlayerJobSystemIndex);
        if (withChildren) Others(static player => player.Stop(false, 0));
    }

    public void Replay(bool withChildren) {
        Stop(withChildren, 0);
        Play(withChildren);
    }

    public void Clear(bool withChildren) {
        if (Pull() is not { } system) return;
        currentIndex = 0;
        ApplyIndex(0, isPlaying);
        system.CopyToPlayerSystem(this, effectPlayerJobSystemIndex);
        if (withChildren) Others(static player => player.Clear(false));
    }

    public bool IsAlive(bool withChildren) {
        Pull();
        if (isPlaying || !withChildren) return isPlaying;
        bool isAlive = false;
        foreach (var player in Gather()) isAlive |= player != this && player.IsAlive(false);
        return isAlive;
    }

    /// <summary>Jumps by so many seconds, and is paused there.</summary>
    public void Simulate(float t, bool withChildren, bool restart) {
        if (Pull() is not { } system) return;
        isPlaying = true;
        if (restart) (currentIndex, switchIntervalAcc) = (0, 0);
        switchIntervalAcc += simulationSpeed * t;
        if (switchInterval > 0 && switchIntervalAcc >= switchInterval) {
            long count = (long)Math.Min(switchIntervalAcc / switchInterval, int.MaxValue);
            switchIntervalAcc = Math.Max(0, switchIntervalAcc - switchInterval * count);
            currentIndex = FrameAt(currentIndex + count, frameCount, Looping, LoopingIndex);
        }
        ApplyIndex(currentIndex, isPlaying);
        isPaused = true;
        system.CopyToPlayerSystem(this, effectPlayerJobSystemIndex);
        if (withChildren) foreach (var player in Gather().ToArray()) if (player != this) player.Simulate(t, false, restart);
    }

    public float SimulationSpeed {
        get => simulationSpeed;
        set {
            var system = Pull();
            simulationSpeed = value;
            system?.CopyToPlayerSystem(this, effectPlayerJobSystemIndex);
        }
    }

    public int getCurrentIndex() {
        Pull();
        return currentIndex;
    }

    /// <summary>The picture after so many. Without pictures to repeat, all are.</summary>
    internal static int FrameAt(long index, int count, bool loops, int loopsFrom) {
        if (index < count) return (int)index;
        if (!loops || count <= 0) return Nothing;
        if ((uint)loopsFrom >= (uint)count) loopsFrom = 0;
        return loopsFrom + (int)((index - count) % (count - loopsFrom));
    }

    // ---- with the systems ----

    protected override void OnCreated() => meshRenderer = SceneObject.Get<MeshRenderer>();

    protected override void OnEnabled() {
        if (RenderMode is 1 or 2 or 3 || RenderMode is 0 or 4 && RenderAlignment is 0 or 3) (billboardJobSystem = BillboardJobSystem.Instance).AddObject(this);
        (effectPlayerJobSystem = EffectPlayerJobSystem.Instance).AddObject(this);
    }

    protected override void OnDisabled() {
        Pull();
        if (billboardJobSystem.Alive()) billboardJobSystem.Remove(this);
        if (effectPlayerJobSystem.Alive()) effectPlayerJobSystem.Remove(this);
        (billboardJobSystem, effectPlayerJobSystem) = (null, null);
    }

    // Its state as it is now; none while it isn't registered.
    EffectPlayerJobSystem? Pull() {
        if (!effectPlayerJobSystem.Alive()) return null;
        effectPlayerJobSystem.CopyFromPlayerSystem(this, effectPlayerJobSystemIndex);
        return effectPlayerJobSystem;
    }

    static readonly List<BakedParticlePlayer> gathered = [];

    List<BakedParticlePlayer> Gather() => (Transform.Parent ?? Transform).SceneObject.GetAllBelow(false, gathered);

    void Others(Action<BakedParticlePlayer> what) { foreach (var player in Gather()) if (player != this) what(player); }
}
