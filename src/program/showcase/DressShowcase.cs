using System.Collections;
using Client.Audio;
using Client.Content;
using Client.Game;
using Client.Scripts;
using Client.Stage;
using Engine;
using Vexmoor;
using Vexmoor.Base;

namespace Client.Showcase;

/// <summary>Scripts with figures out of the game's pools, also where no game runs around them.</summary>
public sealed partial class DressShowcase : SceneScripts {
    readonly GameFiles files = new();

    /// <summary>Sounds and films can be played as well.</summary>
    [Stored] public bool HasSound { get; set; }

    protected override void OnStart() => StartRoutine(Open());

    IEnumerator Open() {
        yield return files.Open();
        if (files.IsOurs) {
            RD_RenderSetting.m_kResourceLoder = CoreSetting.m_kResourceLoader = UT_ResourceLoadManager.Instance;
            UT_PrefabPoolManager.Instance.Init();
            RD_Utils.Init();
            if (HasSound) {
                AudioManager.Instance.Init();
                VideoManager.Instance.Init();
            }
        }
        base.OnStart();
    }

    protected override void OnUpdate() {
        if (!files.IsReady) return;
        files.Update();
        if (files.IsOurs) {
            UT_ResourceLoadManager.AsyncLoadCallBackUpdate();
            UT_PrefabPoolManager.Instance.UpdateLogic();
            if (HasSound) AudioManager.Update();
        }
        base.OnUpdate();
    }

    protected override void OnLateUpdate() {
        if (!files.IsReady) return;
        base.OnLateUpdate();
        if (!files.IsOurs) return;
        RD_Utils.TickAnimators(Time.Delta);
        RD_Utils.LateUpdate();
        RD_Utils.PostTickAnimators(Time.Delta);
    }

    protected override void OnDestroyed() {
        base.OnDestroyed();
        if (files.IsOurs) {
            if (HasSound) {
                VideoManager.Instance.SceneObject.DestroyNow();
                AudioManager.Instance.Uninit();
            }
            RD_Utils.UnInit();
            UT_PrefabPoolManager.Instance.UnInit();
            (RD_RenderSetting.m_kResourceLoder, CoreSetting.m_kResourceLoader) = (null, null);
        }
        files.Close();
    }
}
