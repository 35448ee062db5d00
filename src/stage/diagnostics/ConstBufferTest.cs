/*
 * Fills matrices and random colours for ten copies of a mesh when enabled, and draws them all with
 * a single call in each frame. OnEnabled writes the same values to the property block, which goes
 * with the draw, and to a GPU buffer of Params; OnDisabled takes the feature out and then destroys
 * the buffer. The three arrays share one index.
 */
using System.Numerics;
using System.Runtime.InteropServices;
using Engine;
using Engine.Graphics;
using Engine.Maths;
using Engine.Scenes;

namespace Vexmoor.CustomScene.Runtime.Tests;

/// <summary>Draws a mesh ten times in a row, whose places and colours also lie in a buffer of constants.</summary>
public sealed partial class ConstBufferTest : Component {
    /// <summary>As shaders read it.</summary>
    struct Params { public Matrix4 matrix; public Vector4 color; }

    const int Count = 10;
    static readonly ValueName objectToWorld = "objectToWorld", testColor = "testColor";

    [Stored] public Material? Material { get; set; }
    [Stored] public Mesh? Mesh { get; set; }

    readonly Matrix4[] _matrices = new Matrix4[Count];
    readonly Vector4[] _colors = new Vector4[Count];
    readonly Params[] _params = new Params[Count];
    readonly ShaderValues _propertyBlock = new();
    readonly DrawnByComponent feature;
    GpuBuffer? _graphicsBuffer;

    /// <summary>
    /// Built in the constructor, because a field initialiser can't refer to instance members such
    /// as Mesh.
    /// </summary>
    public ConstBufferTest() => feature = new((_, commands) => {
        if (Mesh.Alive() && Material.Alive()) commands.DrawMany(Mesh, _matrices, Count, Material, values: _propertyBlock);
    });

    protected override void OnEnabled() {
        for (int i = 0; i < Count; i++) {
            // Copy i is shifted by i along x, from 0 to 9. This is worked out only here, so the
            // copies don't follow when the object moves later.
            _matrices[i] = Matrix4.Pose(new(i, 0, 0), Quaternion.Identity, Vector3.One) * Transform.LocalToWorld;
            _colors[i] = new(Random.Shared.NextSingle(), Random.Shared.NextSingle(), Random.Shared.NextSingle(), 0);
            _params[i] = new() { matrix = _matrices[i], color = _colors[i] };
        }
        _graphicsBuffer = new(Count, Marshal.SizeOf<Params>(), "ConstBufferTest");
        CommandList.Now.Write<Params>(_graphicsBuffer, _params);
        _propertyBlock.SetMatrices(objectToWorld, _matrices);
        _propertyBlock.SetVectors(testColor, _colors);
    }

    protected override void OnUpdate() => feature.Show(true);

    protected override void OnDisabled() {
        feature.Show(false);
        _graphicsBuffer?.DestroyNow();
        _graphicsBuffer = null;
    }
}
