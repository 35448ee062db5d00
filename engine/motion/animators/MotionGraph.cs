namespace Engine.Motion;

/// <summary>Animators that move on together, whenever the program says so. They stand still once it is destroyed.</summary>
public sealed class MotionGraph : EngineObject {
    readonly List<Animator> animators = [];

    /// <summary>An empty one; animators join it by <see cref="Animator.Graph"/>.</summary>
    public MotionGraph(string name) => Name = name;

    /// <summary>Moves all of them on by so many seconds. They are posed when it returns.</summary>
    public void Evaluate(float delta) {
        MainThread.Check();
        if (IsGone) return;
        for (int i = 0; i < animators.Count; i++) if (animators[i].Stamp != 0) animators[i].Move(delta);
        MotionPart.Round.CallEvents();
    }

    internal void Add(Animator animator) => animators.Add(animator);

    internal void Remove(Animator animator) {
        int at = animators.IndexOf(animator);
        if (at < 0) return;
        animators[at] = animators[^1];
        animators.RemoveAt(animators.Count - 1);
    }

    internal override void End() {
        IsGone = true;
        animators.Clear();
    }
}
