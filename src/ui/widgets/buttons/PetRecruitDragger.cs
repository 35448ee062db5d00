using Engine;
using Engine.Maths;
using Engine.Motion;
using Engine.Scenes;
using Engine.UI;
using UIAnimation;

namespace Client.UI;

/// <summary>A pull to the left that leads an animation. Once it has lasted long enough, an arrow turns to where it got, and it is over.</summary>
public sealed partial class PetRecruitDragger : Component, IPointerDrag, IRenewed {
    /// <summary>The pull has to begin in it; none: anywhere.</summary>
    [Stored] public UIRect? touchRect;
    [Stored] public Animator? animator;
    /// <summary>Turns the arrow.</summary>
    [Stored] public UIAnimatorRotation? controlRotation;
    /// <summary>The number of the animation that follows the pull, and the switch that is on meanwhile.</summary>
    [Stored] public string AnimatorBlendKey = "Blend", animaKey = "";
    /// <summary>Degrees of the arrow at the beginning and at the end of the way.</summary>
    [Stored] public float startArrowAngle = -47, endArrowAngle = 47;
    /// <summary>How fast the animation follows.</summary>
    [Stored] public float smoothSpeed = 15;
    /// <summary>Seconds that it has to last.</summary>
    [Stored] public float minDragTime = 0.3f;
    /// <summary>Pixels of the whole way.</summary>
    [Stored] public int finishValue = 360;

    /// <summary>It is over; it has begun; it was too short.</summary>
    public Action? _finishAction, _beginDragAction, _InValidDragAction;
    /// <summary>How far it is, 0 to 1.</summary>
    public Action<float>? _dragAction;

    float dragValue, targetProcess, currentProcess;
    bool lockDragger, isValidDrag;
    double onTouchTime;

    /// <inheritdoc/>
    public partial void Renew();

    /// <summary>It can be pulled again.</summary>
    public void Reset(float minDragTime, int finishValue, string animaKey) {
        (this.minDragTime, this.finishValue, this.animaKey) = (minDragTime, finishValue, animaKey ?? "");
        (dragValue, targetProcess, currentProcess, lockDragger, isValidDrag) = (0, 0, 0, false, false);
        if (!animator.Alive()) return;
        animator.Enabled = true;
        animator.SetFloat(AnimatorBlendKey, 0);
    }

    /// <inheritdoc/>
    public void OnBeginDrag(PointerEvent e) {
        if (lockDragger) return;
        isValidDrag = !touchRect.Alive() || touchRect.Contains(e.Position, e.PressCamera);
        if (!isValidDrag) return;
        onTouchTime = Time.Game;
        _beginDragAction.Tell(this);
        Switch(true);
    }

    /// <inheritdoc/>
    public void OnDrag(PointerEvent e) {
        if (!isValidDrag || lockDragger) return;
        dragValue = Calc.Clamp(dragValue - e.Movement.X, 0, finishValue);
        targetProcess = finishValue > 0 ? Calc.Clamp(dragValue / finishValue, 0, 1) : 1;
        _dragAction.Tell(targetProcess, this);
    }

    /// <inheritdoc/>
    public void OnEndDrag(PointerEvent e) {
        if (!isValidDrag || lockDragger) return;
        if (Time.Game - onTouchTime <= minDragTime) {
            dragValue = targetProcess = 0;
            _InValidDragAction.Tell(this);
            return;
        }
        Switch(false);
        if (animator.Alive()) animator.Enabled = false;
        if (controlRotation.Alive()) controlRotation.InitialRotation_Angle = new(0, 0, startArrowAngle + (endArrowAngle - startArrowAngle) * targetProcess);
        lockDragger = true;
        _finishAction.Tell(this);
    }

    protected override void OnUpdate() {
        if (!isValidDrag || lockDragger) return;
        currentProcess = Calc.Lerp(currentProcess, targetProcess, Time.Delta * smoothSpeed);
        if (animator.Alive()) animator.SetFloat(AnimatorBlendKey, currentProcess);
    }

    void Switch(bool on) { if (animator.Alive() && animaKey != "") animator.SetBool(animaKey, on); }
}
