using System.Numerics;
using Engine.Maths;

namespace Client.Stage;

/// <summary>What the shader reads of each picture, in this order.</summary>
struct CharacterInstance {
    public const int Vectors = 7;

    public Vector4 X, Y, Z;                             // rows of its place
    public Vector4 Data1, Data2, Data3, Data4;

    public void Place(in Matrix4 m) =>
        (X, Y, Z) = (new(m.C0.X, m.C1.X, m.C2.X, m.C3.X), new(m.C0.Y, m.C1.Y, m.C2.Y, m.C3.Y), new(m.C0.Z, m.C1.Z, m.C2.Z, m.C3.Z));
}
