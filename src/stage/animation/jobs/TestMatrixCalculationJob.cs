using System.Numerics;
using System.Runtime.CompilerServices;
using Engine.Jobs;
using Engine.Maths;

namespace Vexmoor.DOTSAnimation;

/// <summary>Work of a known size for many threads, of which nobody wants the result.</summary>
struct TestMatrixCalculationJob : IItemJob {
    public int calculationCount;

    public readonly void Run(int index) => Calculate(calculationCount);

    /// <summary>Four products and two inverses a round.</summary>
    [MethodImpl(MethodImplOptions.NoInlining)]          // else it would be left out, since the result is dropped
    public static Matrix4 Calculate(int count) {
        var a = Matrix4.Pose(new(1, 2, 3), new Quaternion(-0.7116008f, -0.40599185f, 0.24153332f, 0.52005446f), Vector3.One);
        var b = Matrix4.Pose(new(4, 5, 6), new Quaternion(0.22781065f, 0.9080775f, -0.32379046f, 0.13659179f), Vector3.One);
        var result = Matrix4.Identity;
        for (int i = 0; i < count; i++) result = result * a * b * a.Inverse * b.Inverse;
        return result;
    }
}
