using Engine;
using Engine.Graphics;
using Engine.Scenes;
using Engine.UI;

namespace Client.UI;

/// <summary>Shows pictures on its image one after another, like a flip-book.</summary>
public sealed partial class UISequence : Component, IRenewed {
    /// <summary>Pictures a second.</summary>
    [Stored] public float FPS = 5;
    [Stored] public List<Sprite> SpriteFrames = [];
    /// <summary>The way through the pictures.</summary>
    [Stored] public bool Foward = true;
    /// <summary>It begins by itself; and begins anew at its end.</summary>
    [Stored] public bool AutoPlay, Loop;

    Image? ImageSource;
    int mCurFrame;
    float mDelta;

    /// <summary>It runs.</summary>
    public bool IsPlaying { get; private set; }
    /// <summary>How many pictures there are.</summary>
    public int FrameCount => SpriteFrames.Count;

    /// <summary>Shows one of the pictures.</summary>
    public void SetSprite(int idx) {
        ImageSource ??= SceneObject.Get<Image>();
        if (ImageSource.Alive() && (uint)idx < (uint)FrameCount) ImageSource.Sprite = SpriteFrames[idx];
    }

    /// <summary>Runs on from where it is.</summary>
    public void Play() => (IsPlaying, Foward) = (true, true);
    /// <summary>Runs back from where it is.</summary>
    public void PlayReverse() => (IsPlaying, Foward) = (true, false);
    /// <summary>Stands still.</summary>
    public void Pause() => IsPlaying = false;
    /// <summary>Goes on as before.</summary>
    public void Resume() => IsPlaying = true;
    /// <summary>Stands still at the first picture.</summary>
    public void Stop() { Begin(); IsPlaying = false; }
    /// <summary>Runs from the first picture on.</summary>
    public void Rewind() { Begin(); Play(); }

    void Begin() {
        (mCurFrame, mDelta) = (0, 0);
        SetSprite(0);
    }

    void IRenewed.Renew() {
        (mCurFrame, mDelta, IsPlaying) = (0, 0, false);
        StartAgain();
    }

    protected override void OnStart() { if (AutoPlay) Play(); }

    protected override void OnUpdate() {
        if (!IsPlaying || FrameCount == 0) return;
        mDelta += Time.Delta;
        if (mDelta <= 1 / FPS) return;
        mDelta = 0;
        int next = mCurFrame + (Foward ? 1 : -1);
        if (next < 0 || next >= FrameCount) {
            if (!Loop) { IsPlaying = false; return; }
            next = next < 0 ? FrameCount - 1 : 0;
        }
        SetSprite(mCurFrame = next);
    }
}
