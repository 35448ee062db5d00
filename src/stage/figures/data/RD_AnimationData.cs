using Engine;
using Engine.Assets;

namespace Client.Stage;

/// <summary>Names the animation data of a model. Nothing in the game reads the paths; tools do.</summary>
public sealed partial class RD_AnimationData : Asset {
    [Stored] public string sharedDataPath = "", dataPath = "", overrideDataPath = "", additionalDataPath = "";
    [Stored] public RD_AnimationData_Shared? otherSharedData;

    public bool m_bInited;

    public void Init() {
        if (m_bInited) return;
        m_bInited = true;
        if (otherSharedData.Alive()) otherSharedData.Init();
    }
}
