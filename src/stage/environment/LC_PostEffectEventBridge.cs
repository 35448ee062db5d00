using Client.Base;
using Engine;
using GlobalEvent;
using Vexmoor.Base;

namespace Client.Stage;

/// <summary>Effects ask for a change of the whole picture through the global events; this hands it on.</summary>
public sealed class LC_PostEffectEventBridge : Singleton<LC_PostEffectEventBridge> {
    static IEventHandler? m_kEventHandler;

    /// <summary>Gets the number of the effect, and whether it is on.</summary>
    public Action<int, bool>? OnPostEffectRequestEvent;

    public override bool Init() {
        if (m_kEventHandler == null) m_kEventHandler = GlobalEventManager.RegisterEvent(GlobalEventType.PostEffectRequest, OnPostEffectRequest);
        return base.Init();
    }

    public override void Uninit() {
        if (m_kEventHandler != null) GlobalEventManager.UnregisterEvent(GlobalEventType.PostEffectRequest, ref m_kEventHandler);
        base.Uninit();
    }

    public void OnPostEffectRequest(GlobalEventArgBase? arg) {
        if (arg is GlobalEventArg_PostEffectRequest request) OnPostEffectRequestEvent.Tell(request.PostEffectType, request.IsEnable);
    }
}
