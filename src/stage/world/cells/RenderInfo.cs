using Engine;
using Engine.Graphics;
using Engine.Scenes;

namespace Client.Stage;

/// <summary>A cell of a map as it is drawn: everything in it as one mesh, with a part and a material for each thing.</summary>
public sealed class RenderInfo {
    public MeshPart[] m_kCombineInstance = [];
    /// <summary>Those of the renderer. Empty until they have come.</summary>
    public List<Material?> m_kMatrialInfo = [];
    public Mesh? m_kElementMeshInfo;
    public SceneObject? m_kElementCombineGameObjcet;
    /// <summary>Seconds since the program began.</summary>
    public float m_fLastChangeCombineTime;
    /// <summary>A mesh has come since it was merged.</summary>
    public bool m_bHasCombineDirt;

    /// <summary>Merges what has come so far.</summary>
    public void AcionCombine() {
        m_bHasCombineDirt = false;
        if (m_kElementMeshInfo.Alive()) m_kElementMeshInfo.Destroy();
        m_kElementMeshInfo = Mesh.Merge(m_kCombineInstance);
        if (m_kElementCombineGameObjcet.Alive()) m_kElementCombineGameObjcet.Get<MeshRenderer>()!.Mesh = m_kElementMeshInfo;
    }
}
