using Engine.Assets;

namespace Engine.Motion;

/// <summary>
/// A state machine: each layer begins with its first state. There are no transitions: the program says what plays,
/// and states with <see cref="MotionState.While"/> follow their parameter.
/// </summary>
public sealed partial class MotionController : Asset {
    /// <summary>Its own states.</summary>
    [Stored] public List<MotionState> States { get; set => field = value ?? []; } = [];

    /// <summary>Brings all its states; own ones of the same name replace them.</summary>
    [Stored] public MotionController? Basis {
        get;
        set {
            for (var b = value; b != null; b = b.Basis) if (b == this) throw new ArgumentException("A controller can't be its own basis", nameof(value));
            field = value;
        }
    }

    /// <summary>The clip of a state; none when there is no such state.</summary>
    public MotionClip? GetClip(string state) => FindAny(Animator.IdOf(state)) is { } found && found.Clip.Alive() ? found.Clip : null;

    /// <summary>Gives a state another clip, which shows at once. The basis stays as it is.</summary>
    public void SetClip(string state, MotionClip? clip) {
        MainThread.Check();
        int id = Animator.IdOf(state);
        if (!HasOwn(id) && Basis is { } basis) for (int layer = 0, count = basis.LayerCount; layer < count; layer++)
            if (basis.Find(id, layer) is { } s) States.Add(new() { Name = s.Name, Layer = s.Layer, Speed = s.Speed, TimeFrom = s.TimeFrom, While = s.While });
        foreach (var own in States) if (own.Id == id) own.Clip = clip;
    }

    internal int LayerCount {
        get {
            int count = Basis?.LayerCount ?? 0;
            foreach (var s in States) count = Math.Max(count, s.Layer + 1);
            return count;
        }
    }

    internal MotionState? Find(int id, int layer) {
        foreach (var s in States) if (s.Layer == layer && s.Id == id) return s;
        return Basis == null || HasOwn(id) ? null : Basis.Find(id, layer);
    }

    /// <summary>The state that a layer begins with.</summary>
    internal MotionState? First(int layer) {
        if (Basis?.First(layer) is { } first && Find(first.Id, layer) is { } now) return now;
        foreach (var s in States) if (s.Layer == layer) return s;
        return null;
    }

    /// <summary>A state of a layer that plays by itself: by this parameter, or with 0 by any of those that are true.</summary>
    internal MotionState? FindWhile(int layer, int parameter, HashSet<int> areTrue) {
        for (var from = this; from != null; from = from.Basis)
            foreach (var s in from.States)
                if (s.Layer == layer && s.WhileId != 0
                    && (parameter != 0 ? s.WhileId == parameter : areTrue.Contains(s.WhileId)) && Find(s.Id, layer) == s)
                    return s;
        return null;
    }

    bool HasOwn(int id) {
        foreach (var s in States) if (s.Id == id) return true;
        return false;
    }

    /// <summary>Tells once when there is no such state.</summary>
    internal void Expect(string state, Animator by) {
        if (FindAny(Animator.IdOf(state)) != null || !(missing ??= []).Add(state)) return;
        var names = new List<string>();
        for (var from = this; from != null; from = from.Basis) names.AddRange(from.States.Select(static s => s.Name));
        Log.Warning($"\"{Name}\" has no state \"{state}\"{Spelling.Hint(state, names)}", by);
    }
    HashSet<string>? missing;

    MotionState? FindAny(int id) {
        foreach (var s in States) if (s.Id == id) return s;
        return Basis?.FindAny(id);
    }
}
