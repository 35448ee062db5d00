namespace Engine.Maths;

/// <summary>A point of a curve. An infinite tangent makes a step.</summary>
public record struct CurveKey {
    /// <summary>Where on the time line, and how high.</summary>
    public float Time, Value;
    /// <summary>The slopes to the left and to the right.</summary>
    public float InTangent, OutTangent;
    /// <summary>How far the slopes reach, as a part of the way to the next key; a third is usual.</summary>
    public float InWeight, OutWeight;
    /// <summary>Which weights count: 0 none, 1 the incoming, 2 the outgoing, 3 both.</summary>
    public int Weighted;

    /// <summary>A point with its slopes.</summary>
    public CurveKey(float time, float value, float inTangent = 0, float outTangent = 0) =>
        (Time, Value, InTangent, OutTangent, InWeight, OutWeight) = (time, value, inTangent, outTangent, 1 / 3f, 1 / 3f);
}
