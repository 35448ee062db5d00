using System.Runtime.InteropServices;

namespace Engine.Motion;

/// <summary>An animator's own source: plays its clip, or states of its controller, with a crossfade from one to the next.</summary>
sealed class StateSource(Animator animator) : MotionSource {
    const int MostFades = 8;

    struct Playing {
        public int State;                               // 0: a clip that was given
        public MotionClip? Clip;
        public PlayTime Played;
        public float Fade, Faded;                       // seconds
    }

    // For each layer what plays: the last one is wanted, those before it are on their way out.
    readonly List<List<Playing>> layers = [];
    readonly HashSet<int> areTrue = [];
    bool hasBegun;

    /// <summary>Parameters that say which moment a state shows.</summary>
    public readonly Dictionary<int, float> Floats = [];

    /// <inheritdoc/>
    public override double Time {
        get { Start(); return Current(0).Played.Seconds; }
        set {
            Start();
            if (layers.Count > 0 && layers[0].Count > 0) CollectionsMarshal.AsSpan(layers[0])[^1].Played.Seconds = value;
        }
    }

    /// <inheritdoc/>
    public override float Duration { get { Start(); return ClipOf(Current(0), 0, out _) is { } clip ? clip.Duration : 0; } }

    /// <summary>Everything starts from the beginning when it next plays.</summary>
    public void Begin() {
        hasBegun = false;
        foreach (var layer in layers) layer.Clear();
    }

    /// <summary>Nobody sees it any more. What is its animator's own begins anew the next time; a clip that was only given goes on.</summary>
    public void Leave() { if (animator.Controller.Alive() || animator.Clip.Alive()) Begin(); }

    /// <summary>Forgets what it was told, too.</summary>
    public void Renew() {
        Begin();
        Speed = 1;
        areTrue.Clear();
        Floats.Clear();
    }

    /// <summary>False when there is no such state.</summary>
    public bool Play(int state, int layer, float at, float fade) {
        if (animator.Controller is not { } controller || !controller.Alive()) return false;
        Start();
        fade = Calc.Finite(fade, 0);
        bool found = false;
        for (int i = 0, count = controller.LayerCount; i < count; i++)
            if ((layer < 0 || layer == i) && controller.Find(state, i) is { } known) {
                found = true;
                Put(i, new() { State = state, Fade = fade }, at * (known.Clip.Alive() ? known.Clip.Duration : 0));
            }
        return found;
    }

    public void Play(MotionClip clip, float at, float fade) {
        Start();
        Put(0, new() { Clip = clip, Fade = Calc.Finite(fade, 0) }, at * (clip.Alive() ? clip.Duration : 0));
    }

    /// <summary>States that wait for this parameter begin, or go back to the first one.</summary>
    public void Switch(int parameter, bool value) {
        bool hasChanged = value ? areTrue.Add(parameter) : areTrue.Remove(parameter);
        if (!hasChanged || !hasBegun || animator.Controller is not { } controller || !controller.Alive()) return;
        for (int layer = 0; layer < layers.Count; layer++) {
            int current = Current(layer).State;
            if (value) {
                if (controller.FindWhile(layer, parameter, areTrue) is { } wanted && wanted.Id != current) Put(layer, new() { State = wanted.Id }, 0);
            } else if (controller.Find(current, layer) is { } ended && ended.WhileId == parameter && Resting(controller, layer) is { } next)
                Put(layer, new() { State = next.Id }, 0);
        }
    }

    internal override void Play(double delta, float weight, PoseRound round) {
        Start();
        delta *= Speed;
        round.IsWholePose |= animator.Controller.Alive();
        for (int layer = 0; layer < layers.Count; layer++) {
            var all = CollectionsMarshal.AsSpan(layers[layer]);
            float left = weight;
            for (int i = all.Length - 1; i >= 0; i--) {
                ref var playing = ref all[i];
                if (delta != 0) playing.Faded += Math.Abs(round.Seconds);
                float part = playing.Fade <= 0 ? 1 : Math.Clamp(playing.Faded / playing.Fade, 0, 1), share = left * part * part * (3 - 2 * part);
                left -= share;
                if (ClipOf(playing, layer, out var state) is { } clip) {
                    if (state is { TimeFromId: not 0 })
                        playing.Played.Seconds = Math.Clamp(Floats.GetValueOrDefault(state.TimeFromId), 0, 1) * (double)clip.Duration;
                    else playing.Played.Advance(clip, delta * (state?.Speed ?? 1), round, share > 0);
                    if (share > 0) round.Add(clip, playing.Played.Seconds, share, layer);
                }
                if (part < 1) continue;
                if (i > 0) layers[layer].RemoveRange(0, i);
                break;
            }
        }
    }

    // Layers begin when they are first needed: by then everything is set.
    void Start() {
        if (hasBegun) return;
        hasBegun = true;
        if (animator.Controller is { } controller && controller.Alive()) {
            for (int layer = 0, count = controller.LayerCount; layer < count; layer++)
                if (Resting(controller, layer) is { } first) Put(layer, new() { State = first.Id }, 0);
        } else if (animator.Clip is { } clip) Put(0, new() { Clip = clip }, 0);
    }

    MotionState? Resting(MotionController controller, int layer) => controller.FindWhile(layer, 0, areTrue) ?? controller.First(layer);

    // What plays already starts again, so that playing in every frame scrubs.
    void Put(int layer, Playing next, double seconds) {
        while (layers.Count <= layer) layers.Add([]);
        var all = layers[layer];
        var current = Current(layer);
        if (all.Count > 0 && current.State == next.State && current.Clip == next.Clip) CollectionsMarshal.AsSpan(all)[^1].Played.Seconds = seconds;
        else {
            if (next.Fade <= 0) all.Clear();
            else if (all.Count == MostFades) all.RemoveAt(0);
            next.Played.Seconds = seconds;
            all.Add(next);
        }
    }

    Playing Current(int layer) => layer < layers.Count && layers[layer].Count > 0 ? layers[layer][^1] : default;

    MotionClip? ClipOf(in Playing playing, int layer, out MotionState? state) {
        state = playing.State == 0 ? null : animator.Controller is { } controller && controller.Alive() ? controller.Find(playing.State, layer) : null;
        var clip = playing.State == 0 ? playing.Clip : state?.Clip;
        return clip.Alive() ? clip : null;
    }
}
