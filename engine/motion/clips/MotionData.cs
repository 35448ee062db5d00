using System.Runtime.CompilerServices;
using System.Runtime.Intrinsics;

namespace Engine.Motion;

/// <summary>What a clip does to one transform. Each place is that within a picture, or one of the two below.</summary>
struct ClipTarget {
    public const int Absent = -1, Fixed = -2;

    public string Path;
    public int Rotation, Position, Scale;
    public Quaternion FixedRotation;
    public Vector3 FixedPosition, FixedScale;
}

/// <summary>A method that is called when the playing time passes a moment.</summary>
sealed record ClipEvent(float Time, string Method, int Argument) {
    public readonly object Boxed = Argument;
    public bool HasWarned;
}

/// <summary>A clip as it lies in memory: evenly spaced pictures, each with everything that moves.</summary>
sealed unsafe class MotionData {
    /// <summary>The number that stands for 1 in a rotation.</summary>
    public const int One = 32767;
    public const int RotationBytes = 8, VectorBytes = 12;

    public readonly float Duration;
    public readonly bool Loops;
    public readonly int PictureCount, PictureBytes;
    public readonly ClipTarget[] Targets;
    public readonly ClipEvent[] Events;                 // by their time
    public readonly byte[] Pictures;                    // pinned, with room for a whole register behind the last value
    readonly byte* memory;

    public MotionData(float duration, bool loops, int pictureCount, int pictureBytes, ClipTarget[] targets, ClipEvent[] events, ReadOnlySpan<byte> pictures) {
        Duration = duration;
        Loops = loops;
        PictureCount = pictureCount;
        PictureBytes = pictureBytes;
        Targets = targets;
        Events = [.. events.OrderBy(static e => e.Time)];
        Pictures = GC.AllocateArray<byte>(pictures.Length + 16, pinned: true);
        pictures.CopyTo(Pictures);
        memory = (byte*)Unsafe.AsPointer(ref Pictures[0]);
    }

    /// <summary>The seconds of the clip that are shown after so many seconds of playing.</summary>
    public double Moment(double time) {
        if (time <= 0 && !Loops || Duration <= 0) return 0;
        if (!Loops) return Math.Min(time, Duration);
        double within = time - Math.Floor(time / Duration) * Duration;
        return within == 0 && time > 0 ? Duration : within;         // exactly at its end it shows its last picture
    }

    /// <summary>The pictures before and after a moment, and the way between them.</summary>
    public (nint Before, nint After, float Part) At(double time) {
        if (PictureCount < 2 || Duration <= 0) return ((nint)memory, (nint)memory, 0);
        double place = Moment(time) / Duration * (PictureCount - 1);
        int first = Math.Clamp((int)place, 0, PictureCount - 2);
        var before = memory + (nint)first * PictureBytes;
        return ((nint)before, (nint)(before + PictureBytes), (float)(place - first));
    }

    // Neighbouring pictures have their rotations on the same side, so the straight way between them is the short one.
    public static Quaternion Turn(byte* before, byte* after, float part) {
        var a = Wide(before);
        var q = a + (Wide(after) - a) * part;
        return (q * (1 / MathF.Sqrt(Vector128.Dot(q, q)))).AsQuaternion();
        static Vector128<float> Wide(byte* at) => Vector128.ConvertToSingle(Vector128.WidenLower(Vector128.CreateScalarUnsafe(*(long*)at).AsInt16()));
    }

    public static Vector3 Vector(byte* before, byte* after, float part) {
        var a = Vector128.Load((float*)before);
        return (a + (Vector128.Load((float*)after) - a) * part).AsVector3();
    }
}
