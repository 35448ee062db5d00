namespace Engine.Motion;

/// <summary>A blend tree: mixes sources by their weights. What these lack to 1 comes from the resting pose; inputs with weight 0 stand still.</summary>
public sealed class MotionMixer : MotionSource {
    struct Input { public MotionSource? Source; public float Weight; }

    readonly List<Input> inputs = [];

    /// <inheritdoc/>
    public override double Time { get; set => field = Calc.Finite(value, field); }

    /// <summary>Inputs, numbered from 0.</summary>
    public int Count => inputs.Count;

    /// <summary>An input; none when it is empty, destroyed or not there.</summary>
    public MotionSource? Get(int input) => (uint)input < (uint)inputs.Count && inputs[input].Source is { } source && source.Alive() ? source : null;

    /// <summary>The share of an input.</summary>
    public float GetWeight(int input) => (uint)input < (uint)inputs.Count ? inputs[input].Weight : 0;

    /// <summary>Connects a source, or none. Adds inputs up to this one; its weight becomes 0.</summary>
    public void Set(int input, MotionSource? source) {
        MainThread.Check();
        ArgumentOutOfRangeException.ThrowIfNegative(input);
        if (source != null && source.Contains(this)) throw new ArgumentException("A mixer can't be its own input", nameof(source));
        while (inputs.Count <= input) inputs.Add(default);
        inputs[input] = new() { Source = source };
    }

    /// <summary>Sets the share of an input.</summary>
    public void SetWeight(int input, float weight) {
        MainThread.Check();
        if ((uint)input >= (uint)inputs.Count) throw new ArgumentOutOfRangeException(nameof(input), input, $"The mixer has {inputs.Count} inputs");
        inputs[input] = inputs[input] with { Weight = Math.Max(0, Calc.Finite(weight, inputs[input].Weight)) };
    }

    internal override void Play(double delta, float weight, PoseRound round) {
        delta *= Speed;
        Time += delta;
        round.IsWholePose = true;
        for (int i = 0; i < inputs.Count; i++) {
            var (source, share) = (inputs[i].Source, inputs[i].Weight);
            if (share > 0 && source.Alive()) source.Play(delta, weight * share, round);
        }
    }

    internal override bool Contains(MotionSource other) {
        if (other == this) return true;
        foreach (var i in inputs) if (i.Source != null && i.Source.Contains(other)) return true;
        return false;
    }
}
