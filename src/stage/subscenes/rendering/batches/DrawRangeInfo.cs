using Engine.Native;

namespace Vexmoor.CustomScene.Runtime.Rendering;

/// <summary>Batches with the same settings.</summary>
public struct DrawRangeInfo {
    public DrawRangeInfoKey Key;
    public NativeList<PointerWrap<BatchInfo>> BatchInfos;
}
