using Engine.Maths;
using Engine.Scenes;

namespace Client.Stage;

/// <summary>What the renderer knows of a unit.</summary>
public record struct UnitInfo {
    public long lUuid;
    public Transform? kTransform;
    public bool bIsLocalPlayer;
    /// <summary>It is animated in every frame, others in every second one.</summary>
    public bool bIsImportant;
    public float fDisFromLocalPlayer;
    public bool bEnableShear;
    public Matrix4 kShearMatrix;
    /// <summary>Which of the two split graphs animates it.</summary>
    public short playableChoice;
}
