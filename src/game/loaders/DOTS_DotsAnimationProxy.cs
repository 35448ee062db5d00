using Client;
using Client.Base;
using Vexmoor.Base;

namespace Vexmoor;

/// <summary>Starts and ends animation by jobs, for the scripts. That itself is not built yet.</summary>
public static class DOTS_DotsAnimationProxy {
    public static void Init() {
        MemoryBufferFactory.Instance.Init();
        ResMgr.Instance.Init(new VexaResManagerImpl());
        StandIn.Answer("Animation by jobs", 0);
    }

    public static void UnInit() { }
    public static void InitDelegate() { }
}
