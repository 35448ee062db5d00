namespace Client.Game;

/// <summary>The launcher's update: shows its panel, and starts over without any patch when that fails.</summary>
public sealed class Tq5LauncherPipeline : LauncherPatchPipeline {
    public override BasePatchWorkFlow InitWorkFlow() {
        var head = new BasePatchWorkFlow("root");
        head.Distributed(new ShowPatchUIWork("ShowLauncherUIWork").SetOnError(RepairInit, false)).Distributed(InternalInit());
        return head;
    }
}
