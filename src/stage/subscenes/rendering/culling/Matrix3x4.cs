using System.Numerics;
using Engine.Maths;

namespace Vexmoor.CustomScene.Runtime;

/// <summary>A transform as the GPU reads it: four columns of three numbers, the last is the translation.</summary>
public struct Matrix3x4(Vector3 c0, Vector3 c1, Vector3 c2, Vector3 c3) {
    public Vector3 c0 = c0, c1 = c1, c2 = c2, c3 = c3;

    public Matrix3x4(in Matrix4 m) : this(m.C0.AsVector3(), m.C1.AsVector3(), m.C2.AsVector3(), m.C3.AsVector3()) { }
}
