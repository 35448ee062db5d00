/*
 * Steps one looping motion per index: turning and moving each advance their own elapsed time in
 * the proxy and sample their curves at the fraction that Advance returns. The pose is built from
 * the initial one each time, so rounding errors don't add up in it.
 */
using System.Numerics;
using Engine.Jobs;
using Engine.Maths;
using Format;
using Vexmoor.CustomScene.Runtime.Rendering;

namespace Vexmoor.CustomScene.Runtime.Jobs;

/// <summary>Moves the looping motions of a piece on.</summary>
public unsafe struct RefreshSimpleMotionsJob : IItemJob {
    public float DeltaTime;
    public UnmanagedArrayOffset<UnmanagedOffset<SimpleMotionData.Unmanaged>> SimpleMotionDataArray;
    public byte* ByteBuffer;
    public SC_SimpleMotionProxy* SimpleMotionProies;

    public void Run(int index) {
        var data = SimpleMotionDataArray.GetItem(ByteBuffer, index).GetPtr(ByteBuffer);
        var proxy = SimpleMotionProies + index;
        // A duration of 0 would make the remainder in Advance NaN, and the stored time would stay
        // so.
        if (data->EnableRotation && data->RotationDuration > 0) {
            float turn = AnimationCurveData.Evaluate(data->RotationCurve, ByteBuffer, Advance(ref proxy->m_fRataionElapsedTime, data->RotationDuration));
            proxy->Rotation = proxy->InitRotation * Quaternion.About(GetAxis(data->RotationAxis), turn);
        }
        if (data->EnableMotion && data->MotionDuration > 0) {
            float time = Advance(ref proxy->m_fMotionElapsedTime, data->MotionDuration);
            // The curves give offsets from the initial position, one for each axis, at the same
            // time.
            proxy->Position = proxy->InitPosition + new Vector3(
                AnimationCurveData.Evaluate(data->MotionCurveX, ByteBuffer, time),
                AnimationCurveData.Evaluate(data->MotionCurveY, ByteBuffer, time),
                AnimationCurveData.Evaluate(data->MotionCurveZ, ByteBuffer, time));
        }
    }

    // Where the loop is, from 0 to 1. The time stays within it: a large one would soon grow no more.
    float Advance(ref float time, float duration) {
        // With duration 2, a time of 1.9 and a step of 0.3 leave 0.2, which returns 0.1.
        time = (time + DeltaTime) % duration;
        return time / duration;
    }

    static Vector3 GetAxis(Axis axis) => axis switch { Axis.X => Vector3.UnitX, Axis.Y => Vector3.UnitY, Axis.Z => Vector3.UnitZ, _ => Vector3.Zero };
}
