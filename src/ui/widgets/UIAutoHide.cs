using System.Numerics;
using orvel.libvlc;
using Engine;
using Engine.Inputs;
using Engine.Maths;
using Engine.Scenes;
using Engine.UI;

namespace Client.UI;

/// <summary>Fades controls out while the pointer rests, as below a film, and back in with any movement, key or button.</summary>
public sealed partial class UIAutoHide : Component, IRenewed {
    /// <summary>Seconds of rest, and seconds to fade.</summary>
    [Stored] public float hideDelay = 2, fadeOutDuration = 0.5f, fadeInDuration = 0.25f;
    /// <summary>Pixels that are no movement.</summary>
    [Stored] public float mouseSensitivity = 0.5f;
    /// <summary>They stay while the film stands still.</summary>
    [Stored] public bool keepVisibleOnPause = true;
    /// <summary>None: the group on its object.</summary>
    [Stored] public UIGroup? controlsCanvasGroup;
    [Stored] public PlayerController? playerController;

    Vector2 lastMousePosition;
    float idleTimer, from, target = 1, duration, elapsed;
    bool isHiding, isFading;

    public partial void Renew();

    /// <summary>The rest begins anew.</summary>
    public void ResetIdleTimer() => (idleTimer, isHiding) = (0, false);

    /// <summary>Fades them in, unless they are there or on their way.</summary>
    public void ShowUI() {
        ResetIdleTimer();
        if (target != 1 || !isFading && controlsCanvasGroup!.Alpha != 1) FadeTo(1, fadeInDuration);
    }

    /// <summary>Fades them out.</summary>
    public void HideUI() {
        isHiding = true;
        FadeTo(0, fadeOutDuration);
    }

    /// <summary>Fades them to an opacity within seconds.</summary>
    public void FadeTo(float targetAlpha, float seconds) {
        (from, target) = (controlsCanvasGroup!.Alpha, targetAlpha);
        (duration, elapsed, isFading) = (seconds, 0, true);
        if (targetAlpha > 0) controlsCanvasGroup.Interactable = controlsCanvasGroup.BlocksPointer = true;           // who sees a button come clicks it
    }

    protected override void OnCreated() {
        if (!controlsCanvasGroup.Alive()) controlsCanvasGroup = SceneObject.Get<UIGroup>();
        if (controlsCanvasGroup == null) {
            Log.Error("UIAutoHide脚本需要CanvasGroup组件", this);
            Enabled = false;
            return;
        }
        controlsCanvasGroup.Alpha = 1;
        if (fadeInDuration <= 0) fadeInDuration = fadeOutDuration / 2;
    }

    protected override void OnEnabled() {
        if (!controlsCanvasGroup.Alive()) controlsCanvasGroup = SceneObject.Get<UIGroup>();
    }

    protected override void OnStart() {
        lastMousePosition = Input.MousePosition;
        ResetIdleTimer();
    }

    protected override void OnUpdate() {
        if (!controlsCanvasGroup.Alive()) return;
        if (keepVisibleOnPause && playerController.Alive() && !playerController.IsPlaying) ShowUI(); else FollowPointer();
        if (isFading) Fade();
    }

    void FollowPointer() {
        var at = Input.MousePosition;
        if (Vector2.Distance(at, lastMousePosition) > mouseSensitivity) {
            ShowUI();
            lastMousePosition = at;
        } else if (Pointer.IsOverUI()) idleTimer = 0;
        else if ((idleTimer += Time.Delta) >= hideDelay && !isHiding) HideUI();
        if (Input.AnyWentDown) ShowUI();
    }

    void Fade() {
        elapsed += Time.Delta;
        float part = duration > 0 ? Calc.Clamp(elapsed / duration, 0, 1) : 1;
        controlsCanvasGroup!.Alpha = from + (target - from) * part * part * (3 - 2 * part);
        if (part < 1) return;
        isFading = false;
        controlsCanvasGroup.Alpha = target;
        controlsCanvasGroup.Interactable = controlsCanvasGroup.BlocksPointer = target > 0;
    }
}
