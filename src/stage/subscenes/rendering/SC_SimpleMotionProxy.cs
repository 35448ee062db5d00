using System.Numerics;
using Engine.Maths;
using Format;

namespace Vexmoor.CustomScene.Runtime.Rendering;

/// <summary>How far a looping motion is. The renderers that it drives follow.</summary>
public struct SC_SimpleMotionProxy {
    public int ID;
    public Vector3 Position;
    public Quaternion Rotation, InitRotation;
    public Vector3 InitPosition;
    public SimpleMotionData MotionData;
    /// <summary>Of the parent, in whose space it moves.</summary>
    public Matrix4 ParentLocalToWorldMatrix;
    /// <summary>Seconds within the loop.</summary>
    public float m_fRataionElapsedTime, m_fMotionElapsedTime;
    public int RendererIndexOffset, NumRendererIndices;
}
