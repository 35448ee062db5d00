using Engine;
using Engine.Assets;
using Engine.Graphics;

namespace Client.Stage;

/// <summary>What one part of a figure is made of: meshes and textures by how much detail they have, and its materials.</summary>
public sealed partial class RD_RendererData : Asset {
    [Stored] public RoleModelPartType partType = RoleModelPartType.Count;
    /// <summary>Names to ask for: 0 the finest, 2 and 3 the usual ones.</summary>
    [Stored] public List<string> meshLODPath = [];
    /// <summary>One for each material; the last serves all further ones.</summary>
    [Stored] public List<RD_RendererDataTexture> texturePartPath = [];
    [Stored] public List<string> DOTSSkeletonBytes = [];
    [Stored] public List<Material?> sharedMaterials = [];
    /// <summary>For the finest detail; without any the others serve.</summary>
    [Stored] public List<Material?> sharedMaterialsLODX = [];

    public bool IsHasSkeletonBytes => DOTSSkeletonBytes.Count == meshLODPath.Count;
}

/// <summary>The main texture of one material, by detail.</summary>
[Stored]
public sealed partial class RD_RendererDataTexture {
    public List<string> textureLODPath = [];
    /// <summary>False: the material has a texture of its own, or none.</summary>
    public bool needMainTexture = true;
}
