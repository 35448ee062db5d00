using MemoryPack;

namespace Client.Stage;

/// <summary>What happens while a model plays its states, by their names. The second file beside each animated model.</summary>
[MemoryPackable]
public sealed partial class RD_AnimationStateAdditionalDataMap {
    [NamedRecords<RD_AnimationStateAdditionalData>] public Dictionary<string, RD_AnimationStateAdditionalData?>? m_kMap = [];
}
