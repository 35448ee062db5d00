using Client.Content;

namespace Client.Game;

/// <summary>Learns what the delivery network has. The files themselves come when they are needed.</summary>
public abstract class LauncherPatchPipeline : PatchPipeline {
    /// <summary>The chain of the update itself.</summary>
    public BasePatchWorkFlow InternalInit() {
        LauncherConfig.LoadDefaultBuildConfig();
        var head = new BasePatchWorkFlow("root");
        if (CommonSwitch.UseLaunchMode) head.Distributed(new DownloadPatchListWork());
        return head;
    }

    /// <summary>The chain that starts over without any patch.</summary>
    public BasePatchWorkFlow RepairInit() {
        var head = new ClearPatchCacheWork();
        head.Distributed(InternalInit());
        return head;
    }
}
