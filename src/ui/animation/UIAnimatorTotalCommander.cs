using Engine;
using Engine.Maths;
using Engine.Scenes;

namespace UIAnimation;

/// <summary>Plays all animators of its object as one. Where several of a kind move the same target, it sees to it that they don't fight.</summary>
public sealed partial class UIAnimatorTotalCommander : Component {
    readonly List<UIAnimator> _AllUIAnimators = [];
    int plays;

    [Stored] public Colour inspectBgColor = Colour.White, inspectDefaultColor = Colour.White;
    [Stored] public bool expand = true;

    /// <summary>Those on its object. Once there are any, later ones count after <see cref="RefreshAllUIAnimators"/>.</summary>
    public IReadOnlyList<UIAnimator> AllUIAnimators {
        get {
            if (_AllUIAnimators.Count == 0) RefreshAllUIAnimators();
            return _AllUIAnimators;
        }
    }

    /// <summary>Whether one of them plays.</summary>
    public bool IsPlaying {
        get {
            for (int i = 0; i < AllUIAnimators.Count; i++) if (_AllUIAnimators[i].Alive() && _AllUIAnimators[i].IsPlaying()) return true;
            return false;
        }
    }

    /// <summary>Something else than the clock moves them, such as a slider.</summary>
    public bool isDriven { get; private set; }

    /// <summary>Looks for them again.</summary>
    public void RefreshAllUIAnimators() => SceneObject.GetAll(_AllUIAnimators);

    /// <summary>Seconds until the last one is through, without repetitions.</summary>
    public float GetAnimationLength() {
        float longest = 0;
        foreach (var animator in AllUIAnimators) if (animator.Alive()) longest = Math.Max(longest, GetAnimationLength(animator));
        return longest;
    }

    /// <summary>Seconds from its start to its end, there and back.</summary>
    public static float GetAnimationLength(UIAnimator animator) => animator.delay + animator.length * (animator.LoopMode == ELoopMode.PINGPONG ? 2 : 1);

    /// <summary>Begins them all. Only the first of a kind puts its target to the beginning at once.</summary>
    public void PlayAll() {
        var all = AllUIAnimators;
        int own = ++plays;                              // whoever hears that one has ended may play all again: that holds
        // Else later ones would end what the first have begun.
        for (int i = 0; i < all.Count && own == plays; i++) if (all[i].Alive() && all[i].IsPlaying()) all[i].Finish();
        for (int i = 0; i < all.Count && own == plays; i++) if (all[i].Alive()) all[i].Play(IsFirst(all[i]));
    }

    /// <summary>Ends them all, and leaves everything as it is.</summary>
    public void StopAll() { for (int i = 0; i < AllUIAnimators.Count; i++) if (_AllUIAnimators[i].Alive()) _AllUIAnimators[i].Stop(); }

    /// <summary>Ends them all, at the beginning.</summary>
    public void ResetAll() { for (int i = 0; i < AllUIAnimators.Count; i++) if (_AllUIAnimators[i].Alive()) _AllUIAnimators[i].ResetToInitialState(true); }

    /// <summary>Ends them all, at the end.</summary>
    public void FinishAll() { for (int i = 0; i < AllUIAnimators.Count; i++) if (_AllUIAnimators[i].Alive()) _AllUIAnimators[i].Finish(); }

    /// <summary>Shows everything as it is so many seconds after the start.</summary>
    public void SimulateAll(float time) {
        var all = AllUIAnimators;
        for (int i = 0; i < all.Count; i++) {
            if (!all[i].Alive()) continue;
            float last = LastChange(all[i], time);
            if (Math.Abs(last - all[i].GetLastTime(time)) < UIAnimator.eps) all[i].Animate(last);
        }
    }

    /// <summary>Something else moves them from now on, or no longer.</summary>
    public void OnTimeLineControl(bool isDriven) {
        this.isDriven = isDriven;
        foreach (var animator in AllUIAnimators) if (animator.Alive()) animator.isDriven = isDriven;
    }

    /// <summary>Chooses its colour in tools.</summary>
    public void Reset() => inspectBgColor = UIAnimator.RandomColor(this);

    bool IsFirst(UIAnimator animator) {
        foreach (var other in _AllUIAnimators) if (AreRivals(animator, other) && other.delay < animator.delay - UIAnimator.eps) return false;
        return true;
    }

    // The last moment up to now at which one of its kind has moved the target; before all of them, the first one to come.
    float LastChange(UIAnimator animator, float time) {
        float? found = null;
        foreach (var other in _AllUIAnimators) {
            if (!AreRivals(animator, other)) continue;
            float last = other.GetLastTime(time);
            if (found is not { } best || (best > time ? last < best : last > best && last <= time)) found = last;
        }
        return found ?? time;
    }

    static bool AreRivals(UIAnimator a, UIAnimator b) => b.Alive() && a.GetType() == b.GetType() && a.Target == b.Target;
}
