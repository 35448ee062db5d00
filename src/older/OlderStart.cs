using Client.Base;
using Vexmoor;
using Vexmoor.ZkAsset;

namespace Client.Older;

/// <summary>What is left to do when somebody has used the older loaders.</summary>
public static class OlderStart {
    public static void Join(AreaSteps steps) {
        VexaResManagerImpl.MakeLoader = static name => new VexaResLoaderImpl(name);
        steps.Add("ResHandlerPool.DisposeAllHandler", static () => ResHandlerPool.Instance.DisposeAllHandler());
        steps.Add("ResourceProfile.Clear", static () => ResourceProfile.Instance.Clear());
    }
}
