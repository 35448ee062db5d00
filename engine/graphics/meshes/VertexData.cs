namespace Engine.Graphics;

/// <summary>What the vertices of a mesh can have.</summary>
public enum VertexData {
    /// <summary>Where it lies.</summary>
    Position,
    /// <summary>Which way the surface looks there.</summary>
    Normal,
    /// <summary>Along the surface to the right of its texture; the fourth number is the side of the third direction.</summary>
    Tangent,
    /// <summary>Its colour.</summary>
    Colour,
    /// <summary>Its place in the texture.</summary>
    Uv0,
    /// <summary>Its place in the lightmap.</summary>
    Uv1,
    /// <summary>For any use.</summary>
    Uv2,
    /// <summary>For any use.</summary>
    Uv3,
}

/// <summary>A part of a mesh to be merged, with its place in the result. The last value changes Uv1.</summary>
public readonly record struct MeshPart(Mesh? Mesh, int Part, Matrix4 Place, Vector4 LightmapScaleOffset);
