/*
 * Shows baked particles on a single quad by moving the texture's scale and offset to one picture
 * at a time. Enabling gives the renderer a quad that players share; ApplyIndex then chooses the
 * picture for the number it gets. Pictures lie either in even rows or in a table reached through
 * uvIdx, whose entries also place and scale the object itself.
 */
using System.Numerics;
using Engine;
using Engine.Graphics;
using Engine.Maths;

namespace Client.Stage;

/// <summary>Where one picture lies in its atlas, and how large and where it is shown.</summary>
[Stored]
public partial struct UVRectInfo {
    public Vector3 localScale, localPosition;
    public Vector2 offset, uvScale;
}

/// <summary>Baked particles as pictures of one texture, shown on one quad.</summary>
public sealed partial class AtlasSequenceParticlePlayer : BakedParticlePlayer {
    static readonly ValueName mainTexture = "_MainTex_ST";
    static Mesh? sharedMesh, sharedMeshSymmetry;

    /// <summary>Of one picture, where they lie in rows.</summary>
    [Stored] public Vector2 uvscale = Vector2.One;
    [Stored] public int columns = 1;
    /// <summary>For each picture its place among <see cref="UVRectInfos"/>, 65535: empty. Without any they lie in rows.</summary>
    [Stored] public int[] uvIdx = [];
    [Stored] public UVRectInfo[] UVRectInfos = [];
    /// <summary>The right half mirrors the left one.</summary>
    [Stored] public bool isSymmetry;

    /// <summary>
    /// A stopped player ignores the call, but the one that brings playing as false still takes
    /// effect before later ones are dropped.
    /// </summary>
    public override void ApplyIndex(int index, bool playing) {
        if (!isPlaying) return;
        isPlaying = playing;
        if (!meshRenderer.Alive()) return;
        bool inRows = uvIdx.Length == 0;
        // With a table, an index outside uvIdx stands for itself and is then checked against
        // UVRectInfos; as unsigned, a negative one is too large and hides the quad.
        int entry = inRows || (uint)index >= (uint)uvIdx.Length ? index : uvIdx[index];
        meshRenderer.Enabled = index != Nothing && (inRows || (uint)entry < (uint)UVRectInfos.Length);
        if (!meshRenderer.Enabled) return;
        if (inRows) {
            int across = Math.Max(1, columns);
            // With 4 columns and a uvscale of (0.25, 0.5), picture 6 is column 2 of row 1: offset
            // (0.5, 0.5).
            meshRenderer.Values.SetVector(mainTexture, new(uvscale, uvscale.X * (index % across), uvscale.Y * (index / across)));
            return;
        }
        var picture = UVRectInfos[entry];
        uvscale = picture.uvScale;
        Transform.LocalScale = picture.localScale;
        Transform.LocalPosition = picture.localPosition;
        meshRenderer.Values.SetVector(mainTexture, new(uvscale, picture.offset.X, picture.offset.Y));
    }

    protected override void OnEnabled() {
        base.OnEnabled();
        if (!meshRenderer.Alive()) return;
        var quad = isSymmetry ? Built(ref sharedMeshSymmetry, MirroredQuad) : Built(ref sharedMesh, Quad);
        if (meshRenderer.Mesh == quad) return;
        meshRenderer.Mesh = quad;
        meshRenderer.Values.SetVector(mainTexture, new(uvscale, 0, 0));
    }

    /// <summary>
    /// Builds on first use, and again once the stored mesh is no longer alive.
    /// </summary>
    static Mesh Built(ref Mesh? mesh, Func<Mesh> build) => mesh.Alive() ? mesh : mesh = build();

    static Mesh Quad() => new() {
        Name = "Baked particles",
        Positions = [new(-0.5f, -0.5f, 0), new(0.5f, -0.5f, 0), new(0.5f, 0.5f, 0), new(-0.5f, 0.5f, 0)],
        Uv = [new(0, 0), new(1, 0), new(1, 1), new(0, 1)],
        Colours = [Colour.White, Colour.White, Colour.White, Colour.White],
        Indices = [0, 2, 1, 3, 2, 0]
    };

    /// <summary>
    /// The middle vertices have u = 1 and both outer edges u = 0, so each half holds the whole
    /// picture, the right one reversed.
    /// </summary>
    static Mesh MirroredQuad() => new() {
        Name = "Baked particles, mirrored",
        Positions = [new(-0.5f, -0.5f, 0), new(0, -0.5f, 0), new(0, 0.5f, 0), new(-0.5f, 0.5f, 0), new(0.5f, -0.5f, 0), new(0.5f, 0.5f, 0)],
        Uv = [new(0, 0), new(1, 0), new(1, 1), new(0, 1), new(0, 0), new(0, 1)],
        Colours = [Colour.White, Colour.White, Colour.White, Colour.White, Colour.White, Colour.White],
        Indices = [0, 2, 1, 3, 2, 0, 4, 1, 2, 5, 4, 2]
    };
}
