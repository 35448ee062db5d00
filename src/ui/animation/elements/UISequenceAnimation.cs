using Engine;
using Engine.Graphics;
using Engine.Maths;
using Engine.Scenes;
using Engine.UI;

namespace UIAnimation;

/// <summary>Shows one picture after another, as a film does.</summary>
public sealed partial class UISequenceAnimation : Component, IUIAnimatorElement, IRenewed {
    Image? image;
    int currentFrame, frameCountDown;                   // the second: shown since the start
    float timer;
    bool isPlaying;

    [Stored] public List<Sprite> frames = [];
    /// <summary>Seconds for a picture.</summary>
    [Stored] public float frameDuration = 0.1f;
    /// <summary>The curve makes some pictures stay longer.</summary>
    [Stored] public bool isCurved;
    [Stored] public Curve? curve;
    [Stored] public bool loop = true;
    /// <summary>In no order, so many of them.</summary>
    [Stored] public bool isRandom;
    [Stored] public int frameCount;

    public float length => frameDuration * frames.Count;
    /// <summary>How many it shows in a round.</summary>
    public int frameRealCount => isRandom ? frameCount : frames.Count;

    /// <summary>Seconds for the picture that shows now.</summary>
    public float frameRealDuration {
        get {
            if (!isCurved || curve is not { Keys.Count: > 0 }) return frameDuration;
            int last = frameRealCount - 1;
            return frameDuration * curve.At(last > 0 ? frameCountDown % frameRealCount / (float)last : 0);
        }
    }

    /// <summary>Finds the picture beside it.</summary>
    public void Init() { if (!image.Alive()) image = SceneObject.Get<Image>(); }

    public void PlayAnim() => (isPlaying, Enabled) = (true, true);
    public void StopAnim() => (isPlaying, Enabled) = (false, false);

    public void ResetAnim() {
        frameCountDown = 0;
        Show(0);
    }

    public void FinishAnim() {
        StopAnim();
        Show(frames.Count - 1);
    }

    public void SimulateAnim(float time) {
        if (frames.Count == 0) return;
        float all = length;
        float at = !(all > 0) ? 0 : loop ? time % all : Calc.Clamp(time, 0, all);
        Show(Math.Clamp((int)MathF.Floor(at / frameDuration), 0, frames.Count - 1));
    }

    /// <summary>Goes on by one frame of the game.</summary>
    public void Animate() {
        if (!isPlaying || frames.Count == 0) return;
        timer += GetDeltaTime();
        if (timer < frameRealDuration) return;
        timer = 0;
        UpdateFrame();
    }

    /// <summary>The same, for tools.</summary>
    public void EditorUpdate() => Animate();
    public float GetDeltaTime() => Time.Delta;
    public void SetDirty() { }

    /// <summary>Shows the next picture.</summary>
    public void UpdateFrame() {
        currentFrame = isRandom ? AnyOther() : (currentFrame + 1) % frames.Count;
        frameCountDown++;
        if (loop || frameCountDown < frameRealCount) { Show(currentFrame); return; }
        frameCountDown = 0;
        StopAnim();
    }

    int AnyOther() {
        if (frameCountDown == 0 || frames.Count < 2) return RandomSource.Shared.Range(0, frames.Count);
        int other = RandomSource.Shared.Range(0, frames.Count - 1);
        return other < currentFrame ? other : other + 1;
    }

    void Show(int frame) {
        Init();
        currentFrame = Math.Max(0, frame);
        if (image.Alive() && currentFrame < frames.Count) image.Sprite = frames[currentFrame];
    }

    void IRenewed.Renew() => (isPlaying, currentFrame, frameCountDown, timer) = (false, 0, 0, 0);

    protected override void OnCreated() {
        Init();
        Enabled = isPlaying;
    }

    protected override void OnUpdate() => Animate();
}
