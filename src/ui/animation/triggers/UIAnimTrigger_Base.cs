using Engine;
using Engine.Scenes;
using UIAnimation;

namespace Client.UI;

/// <summary>One thing that a trigger sets off, after a delay.</summary>
[Stored] public abstract partial class UIAnimTrigger_Base {
    /// <summary>Seconds.</summary>
    public float delay;

    Action? playNow;
    SceneObject? owner;

    /// <summary>The number of the timer that it waits for; -1: none.</summary>
    private protected int timer = -1;
    /// <summary>Something else than the clock moves it.</summary>
    public bool isDriven { get; private set; }

    /// <summary>Seconds that it takes.</summary>
    public virtual float length => 0;

    /// <summary>Shows it as it is so many seconds after the start of its trigger.</summary>
    public virtual void Simulate(float fTime) { }
    /// <summary>Something else moves it from now on, or no longer.</summary>
    public virtual void OnDriven(bool isDriven) => this.isDriven = isDriven;
    /// <summary>Tells it the object that it belongs to.</summary>
    public virtual void Init(SceneObject owner) => this.owner = owner;

    /// <summary>Does its work after its delay.</summary>
    public virtual void Play() => PlayAfter(delay);
    /// <summary>Does its work.</summary>
    public abstract void PlayNow();
    /// <summary>Before any entry of its trigger plays.</summary>
    public virtual void PrePlay() => Reset();

    /// <summary>Goes back to its beginning, and waits no longer.</summary>
    public void Reset() {
        CancelTimer();
        ResetAnim();
    }

    /// <summary>Goes to its end, and waits no longer.</summary>
    public void Finish() {
        CancelTimer();
        FinishAnim();
    }

    /// <summary>Its object is gone.</summary>
    public virtual void Clear() => CancelTimer();

    /// <summary>It is about to go to its end without having played.</summary>
    internal virtual void BeforeEnd() { }

    /// <summary>The element of its trigger has disappeared.</summary>
    internal virtual void Leave() { }

    /// <summary>Its object gets another user.</summary>
    internal virtual void Renew() => CancelTimer();

    private protected virtual void ResetAnim() { }
    private protected virtual void FinishAnim() { }

    private protected void PlayAfter(float seconds) {
        CancelTimer();
        if (seconds > 0) timer = TimerManager.Instance.CreateTimer(seconds, playNow ??= PlayDue); else PlayNow();
    }

    // What is destroyed before it ever woke clears nothing.
    void PlayDue() { if (owner is null || owner.Alive()) PlayNow(); }

    private protected void CancelTimer() {
        if (timer == -1) return;
        TimerManager.Instance.CancelTimer(timer);
        timer = -1;
    }
}
