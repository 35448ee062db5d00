/*
 * Lays the offsets of ShakingAnimData over the pose that an element has at rest. PlayAnim and
 * SimulateAnim note that pose through LeaveRest, OnUpdate or the simulated time shows offsets from
 * it, and StopAnim shows an offset of zero and so restores it. The flag isOut guards this order:
 * the pose may be noted only while the element rests, or a shaken pose would become the new rest.
 */
using System.Numerics;
using Engine;
using Engine.Scenes;
using Engine.UI;

namespace UIAnimation;

/// <summary>Shakes an element: its place, its turn, its scale. Afterwards it is where it was.</summary>
public sealed partial class UIShakingAnim : Component, IUIAnimatorElement {
    /// <summary>Whether all of it moves as one.</summary>
    public enum PlayType { Sync, Desync }

    /// <summary>
    /// The first is the place at rest, the second the place as read back after the last write; a
    /// difference between the second and the present place shows that something else moved the
    /// element.
    /// </summary>
    Vector2 initialPos, shownPos;
    Quaternion initialRot;
    Vector3 initialScale;
    bool isPlaying, isOut;                              // the second: not where it rests
    double startTime;

    [Stored] public ShakingAnimData shakingData = new();
    [Stored] public PlayType playType;
    [Stored] public bool posShake = true;
    [Stored] public Vector2 posAmplitude = new(10);
    [Stored] public bool rotShake;
    /// <summary>Degrees.</summary>
    [Stored] public float rotAmplitude = 5;
    [Stored] public bool scaleShake;
    [Stored] public Vector2 scaleAmplitude = new(0.05f);

    public float length => shakingData.duration;
    public UIRect rectTransform => (UIRect)Transform;

    public void PlayAnim() {
        // A shake still under way must first go back, so that LeaveRest notes the true pose.
        StopAnim();
        // Sync reads only track 0 for everything; Desync uses 0 and 1 for the place, 2 for the
        // turn, 3 and 4 for the scale.
        for (int track = 0; track < (playType == PlayType.Desync ? ShakingAnimData.Tracks : 1); track++) shakingData.Play(track);
        LeaveRest();
        (isPlaying, startTime, Enabled) = (true, Time.Game, true);
    }

    /// <summary>Ends, and puts the element back.</summary>
    public void StopAnim() {
        // OnDisabled calls this too. As isOut is cleared before Enabled, such a second call ends
        // here.
        if (!isOut) return;
        (isPlaying, isOut, Enabled) = (false, false, false);
        Show(default, 0, default);
    }

    public void FinishAnim() => StopAnim();
    public void ResetAnim() => StopAnim();

    public void SimulateAnim(float time) {
        if (!isOut) LeaveRest();
        // Simulation moves all as one by track 0, whatever playType says.
        ShowAsOne(time);
    }

    void LeaveRest() {
        (initialRot, initialScale, isOut) = (Transform.LocalRotation, Transform.LocalScale, true);
        initialPos = shownPos = rectTransform.AnchoredPosition;
    }

    void ShowAsOne(float time) {
        float v = shakingData.UpdateAnim(0, time);
        Show(new(v), v, new(v));
    }

    void Show(Vector2 place, float turn, Vector2 scale) {
        if (posShake) {
            // A layout has moved it meanwhile, and not only another size of the window, by a rounding.
            if (Vector2.Distance(rectTransform.AnchoredPosition, shownPos) > 0.01f) initialPos = rectTransform.AnchoredPosition;
            // With rest at 100, amplitude 10 and an offset of 0.4 it stands at 104. If a layout
            // then sets 200, that is 96 away from what was shown, so 200 becomes the rest to which
            // StopAnim returns.
            rectTransform.AnchoredPosition = initialPos + posAmplitude * place;
            shownPos = rectTransform.AnchoredPosition;
        }
        // Starts from the noted turn each time, so the offsets don't add up over the frames.
        if (rotShake) Transform.LocalRotation = initialRot * Quaternion.CreateFromAxisAngle(Vector3.UnitZ, turn * rotAmplitude * (MathF.PI / 180));
        if (scaleShake) Transform.LocalScale = initialScale + new Vector3(scaleAmplitude * scale, 0);
    }

    protected override void OnCreated() {
        SceneObject.GetAndAddComponent<UIRect>();
        // Keeps an idle element from updating, yet leaves one enabled that was told to play before
        // this ran.
        Enabled = isPlaying;
    }

    protected override void OnUpdate() {
        float time = (float)(Time.Game - startTime);
        if (playType == PlayType.Sync) ShowAsOne(time);
        else Show(new(At(0), At(1)), At(2), new(At(3), At(4)));
        // A duration of 0 or less ends at the first update.
        if (time > shakingData.duration || shakingData.duration <= 0) StopAnim();

        float At(int track) => shakingData.UpdateAnim(track, time);
    }

    protected override void OnDisabled() => StopAnim();
}
