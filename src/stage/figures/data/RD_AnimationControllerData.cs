using MemoryPack;

namespace Client.Stage;

/// <summary>What a model can do: its states by name. The first of the two small files that lie beside each animated model.</summary>
[MemoryPackable]
public sealed partial class RD_AnimationControllerData {
    [NamedRecords<RD_AnimationStateData>] public Dictionary<string, RD_AnimationStateData?>? m_kStateDataMap = [];

    /// <summary>It plays clips one by one; otherwise the states of its animator's controller.</summary>
    [SuppressDefaultInitialization] public bool m_bUseClipPlayable = true;
}
