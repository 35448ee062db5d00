using System.Numerics;
using Engine;
using Engine.Maths;
using Vexmoor.Base;

namespace Client.Stage;

/// <summary>Somebody who is drawn as flat pictures, one for each part.</summary>
public sealed partial class CharacterData : IPool, IDisposable, IRenewed {
    internal const int Parts = (int)CharacterAnimationEnum.CharacterPartType.Count, Vectors = 4;

    internal int place;                                 // among all of them
    internal readonly int[] drawnAt = new int[Parts];   // among what was collected last for a draw; to be checked there
    public Matrix4 matrix;
    /// <summary>The sheet of each part; none for parts that aren't drawn.</summary>
    public readonly string?[] refTextureDict = new string?[Parts];
    /// <summary>Four vectors a part. The first begins with the number of its sheet.</summary>
    public readonly Vector4[] dataDict = new Vector4[Parts * Vectors];

    public partial void Renew();
    public void Revive() { }
    public void Dispose() => Renew();
}
