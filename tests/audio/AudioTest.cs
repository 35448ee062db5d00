using Client.Audio;
using Engine;
using Engine.Graphics;
using Engine.Sounds;
using Engine.Tests;
using Vexmoor.Base;

namespace Client.Tests.Audio;

/// <summary>The sound manager with a small project of sounds, and a delivery network that answers when the test wants it to.</summary>
public abstract class AudioTest : EngineTest {
    readonly SoundStage stage;

    protected string Banks => stage.Banks;
    protected Camera Ears => stage.Ears;

    /// <summary>Requests for these files wait until <see cref="Deliver"/>.</summary>
    protected string HeldBack { set => stage.HeldBack = value; }

    protected static AD_WwiseManager Manager => AD_WwiseManager.Instance;
    protected static int Playing => Sound.Figures.Events;

    protected AudioTest() => stage = new(TemporaryFolder);

    public override void Dispose() {
        AudioManager.Instance.Uninit();
        CoreSetting.m_kResourceLoader = null;
        base.Dispose();
    }

    /// <summary>Begins without the files of the game, which only are missed in the log; what the sounds are called is known already.</summary>
    protected void Begin(bool untilReady = true) {
        AudioManager.Instance.Init();
        Errors.Clear();
        if (untilReady) Frames(6);
    }

    protected static void Frames(int count, float seconds = 1 / 60f) {
        int parts = Math.Max(1, (int)(seconds * 4));    // game time doesn't count the rest of a long frame
        for (int i = 0; i < count * parts; i++) {
            App.RunFrames(1, seconds / parts);
            AudioManager.Update();
        }
    }

    /// <summary>Files that were held back arrive, or are told to be missing.</summary>
    protected void Deliver(bool exist = true) => stage.Deliver(exist);
}
