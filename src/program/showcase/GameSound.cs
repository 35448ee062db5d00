using System.Collections;
using Client.Audio;
using Client.Game;
using Client.Scripts;
using Client.UI;
using Engine;
using Engine.Scenes;
using Vexmoor.Base;

namespace Client.Showcase;

/// <summary>The game's sound and films, for its panels too, in a showcase that also runs without the game around it.</summary>
public sealed class GameSound : Component {
    readonly GameFiles files = new();

    /// <summary>Sounds and films can be played.</summary>
    public static bool IsReady { get; private set; }

    protected override void OnCreated() {
        UIAnimationExtend.Init();                       // so that panels are heard as they open
        UIGraphicSwitch.Translate = LanguageMain.Get;
        StartRoutine(Open());
    }

    IEnumerator Open() {
        yield return files.Open(withLook: false);
        if (files.IsOurs) {
            CoreSetting.m_kResourceLoader = UT_ResourceLoadManager.Instance;
            AudioManager.Instance.Init();
            VideoManager.Instance.Init();
        }
        IsReady = true;
    }

    protected override void OnUpdate() {
        files.Update();
        if (!files.IsReady || !files.IsOurs) return;
        UT_ResourceLoadManager.AsyncLoadCallBackUpdate();
        AudioManager.Update();
    }

    protected override void OnDestroyed() {
        IsReady = false;
        if (files.IsReady && files.IsOurs) {
            VideoManager.Instance.SceneObject.DestroyNow();
            AudioManager.Instance.Uninit();
            CoreSetting.m_kResourceLoader = null;
        }
        files.Close();
    }
}
