using System.Numerics;

namespace Client.Stage;

/// <summary>What the shader reads of each picture, in this order.</summary>
struct CharacterInstance {
    public const int Vectors = 7;

    public Vector4 X, Y, Z;                             // rows of its place
    public Vector4 Data1, Data2, Data3, Data4;
}
