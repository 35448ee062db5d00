/*
 * Brings up what hovers over people as soon as the files are ready, and drives it beside the
 * scene's scripts. OnStart opens the files in a routine, OnUpdate waits for them and starts the
 * driver once, and OnLateUpdate does the work of each frame. The frame work and most of the taking
 * down are done here only where files.IsOurs holds. The files are closed last.
 */
using Engine;
using Client.Content;
using Client.Game;
using Client.Hud;
using Client.Scripts;
using Engine.Scenes;
using HUDUber;
using Vexmoor.Base;

namespace Client.Showcase;

/// <summary>What hovers over moving people, for a scene that runs without the game around it.</summary>
public sealed class HudShowcase : SceneScripts {
    readonly ShowcaseFiles files = new();
    bool isOpening;

    static LC_HUDDisplayMgrProxy Driver => LC_HUDDisplayMgrProxy.Instance;

    protected override void Prepare(LuaTable globals) {
        // Scripts get -1 while there is no helper to count.
        globals.Set<Func<int>>("CountWords", static () => HUD_JumpWordMgr.singleton.m_kJumpWordHelper?.Count ?? -1);
        globals.Set<Func<float, float, bool>>("TapPanel", static (x, y) => MeshUIUtils.MeshUIManagerInst?.OnClick(new(x, y, 0)) == true);
    }

    protected override void OnStart() {
        StartRoutine(files.Open());
        base.OnStart();
    }

    protected override void OnUpdate() {
        files.Update();
        if (files.IsReady && !isOpening) {
            // Stays true, so that the loader and the driver are set up once.
            isOpening = true;
            CoreSetting.m_kResourceLoader = UT_ResourceLoadManager.Instance;
            Driver.Init();
        }
        if (files.IsReady && files.IsOurs) UT_ResourceLoadManager.AsyncLoadCallBackUpdate();
        base.OnUpdate();
    }

    protected override void OnLateUpdate() {
        base.OnLateUpdate();
        if (!isOpening || !files.IsOurs) return;
        if (Time.Frame % 2 == 0) MapObjMgr.singleton.Update(Time.Delta);
        // The driver's step lies between the start and the finish of the panels' job, and this
        // order must stay.
        MeshUIUtils.MeshUIManagerInst?.UpdateJob();
        Driver.HudCalcStep1();
        MeshUIUtils.MeshUIManagerInst?.FinishJob();
    }

    protected override void OnDestroyed() {
        base.OnDestroyed();
        MeshUIUtils.UnInitMeshuiMgr();
        if (Scene.Find<LA_LuaManager>()?.GetLuaGlobalEnv() == null) HudStart.ForgetScripts();      // no game does it
        // Its pictures go with the files.
        if (files.IsOurs && MeshUIUtils.MeshUIManagerInst is { } panels && panels.Alive()) panels.SceneObject.DestroyNow();
        // IsDestroy is asked before Driver, whose getter goes to the instance.
        if (isOpening && files.IsOurs && !LC_HUDDisplayMgrProxy.IsDestroy()) Driver.Uninit();
        files.Close();
    }
}
