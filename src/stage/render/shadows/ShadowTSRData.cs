using System.Numerics;
using System.Runtime.CompilerServices;
using Engine.Jobs;
using Engine.Maths;
using Engine.Scenes;

namespace Game.Render.RoleShadow;

/// <summary>Where a soft shadow lies, as the graphics card reads it.</summary>
public struct ShadowTSRData {
    /// <summary>Last: how dark it is.</summary>
    public Vector4 position;
    public Quaternion rotation;
    public Vector4 scale;

    public static ShadowTSRData New(Vector3 position, float alpha, Quaternion rotation, Vector3 scale) =>
        new() { position = new(position, alpha), rotation = rotation, scale = new(scale, 0) };
}

/// <summary>Reads where all shadows lie.</summary>
unsafe struct CollectTransformJob : ITransformJob {
    public ShadowTSRData* data;
    public float* alphaBuffer;
    public bool isPoorDevice;

    public readonly void Run(int index, TransformAccess transform) {
        var (position, rotation, scale) = (transform.Position, transform.Rotation, transform.LocalToWorld.Scale);
        float widest = float.MaxNumber(scale.X, scale.Y);
        if (isPoorDevice) position.Y += MathF.Min(0.1f * widest, 0.5f);                 // a flat one lies above the ground
        else rotation *= new Quaternion(0.70710677f, 0, 0, 0.70710677f);                // a box looks down through it
        if (scale.Z < widest) scale.Z = widest / 2;
        data[index] = ShadowTSRData.New(position, alphaBuffer[index], rotation, scale);
    }
}
