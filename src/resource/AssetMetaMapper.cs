using Client;
using Vexmoor.Base;

/// <summary>The index of all assets; there is no other variant set to switch to yet.</summary>
public class AssetMetaMapper : Singleton<AssetMetaMapper> {
    public bool SwitchMultiverse(string multiverseName) => StandIn.Answer(nameof(AssetMetaMapper), false);
}
