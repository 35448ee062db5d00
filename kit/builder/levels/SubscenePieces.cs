/*
 * Gathers placed pieces into the renderer, motion and box records of a subscene. Add makes a
 * renderer for each piece, lets SceneryMotion widen its box if it moves, and may call itself once
 * more for a copy that only casts a shadow. ToData then builds the box tree over what has been
 * added, so it comes after the last Add.
 */
using System.Numerics;
using Engine;
using Engine.Assets;
using Engine.Graphics;
using Engine.Maths;
using Format;

namespace Builder;

/// <summary>The meshes of a subscene while they are gathered.</summary>
sealed class SubscenePieces(AssetList assets, Func<ContentNode, Bounds> boxOf, Func<ContentNode, bool> hasLightmap) {
    /// <summary>
    /// Shares its index with pieces and around: Add must append to all three together.
    /// </summary>
    readonly List<MeshRendererData.Source> renderers = [];
    /// <summary>
    /// Holds moving pieces only, so its index differs from that of the renderers; SimpleMotionID
    /// and RenderIndices link the two both ways.
    /// </summary>
    readonly List<SimpleMotionData.Source> motions = [];
    readonly List<Bounds> around = [];
    readonly List<ScenePiece> pieces = [];
    readonly Dictionary<string, MeshData.Source> meshes = [];

    /// <summary>In the order of their records.</summary>
    public IReadOnlyList<ScenePiece> All => pieces;

    /// <summary>Round all of them.</summary>
    public Bounds Box => around.Aggregate(static (a, b) => { a.Include(b); return a; });

    /// <summary>The item may tell how it moves.</summary>
    public void Add(ScenePiece piece, ContentNode? item = null) {
        if (!meshes.TryGetValue(piece.Mesh.Text, out var mesh)) meshes.Add(piece.Mesh.Text, mesh = assets.MeshOf(piece.Mesh));
        var renderer = new MeshRendererData.Source {
            Key = $"{AssetData.NameOf(piece.Mesh.Text)} {renderers.Count}", Position = piece.Position, Rotation = piece.Rotation, Scale = piece.Scale,
            MeshData = mesh, Materials = piece.Materials.ConvertAll(assets.MaterialOf),
            ShadowCastingMode = (int)piece.Shadows,
            ReceiveShadows = true, RenderingLayerMask = 1, Quality = (uint)piece.Quality,
            SubsceneLightmapID = -1, InstanceGroupID = -1, LightmapSTIndex = -1, SHCoefficientsIndex = -1, SimpleMotionID = -1
        };
        var box = piece.BoxOf(boxOf(piece.Mesh));
        // A spin of the piece itself goes before the item's own motion. Either one throws if the
        // piece is scaled.
        var motion = piece.Spin is { } spin ? SceneryMotion.OfSpin(spin, renderer, ref box)
            : item == null ? null : SceneryMotion.Of(item, renderer, ref box);
        if (motion != null) {
            // Both counts are read before anything is appended, so they are the indices that the
            // new records will get.
            renderer.SimpleMotionID = motions.Count;
            motion.RenderIndices = [renderers.Count];
            motions.Add(motion);
        }
        renderers.Add(renderer);
        pieces.Add(piece);
        // The copy has ShadowMode.Only, which fails this test, so the call goes one level deep. It
        // comes after the three lists have grown, or the copy would take this renderer's number.
        around.Add(box);
        // What has a lightmap casts no shadow itself: figures and the ground still need it.
        if (piece.Shadows is ShadowMode.On or ShadowMode.TwoSided && renderer.SimpleMotionID < 0 && hasLightmap(piece.Mesh))
            Add(piece with { Shadows = ShadowMode.Only });
    }

    public SubsceneData.Source ToData() => new() { MeshRenderers = renderers, Bvh = BoxTree.Over(around), LightmapSets = [], SimpleMotions = motions };
}

/// <summary>A mesh that stands somewhere and never changes.</summary>
readonly record struct ScenePiece(
    ContentNode Mesh, List<ContentNode> Materials, Vector3 Position, Quaternion Rotation, Vector3 Scale,
    int Quality = 0, ShadowMode Shadows = ShadowMode.On, ContentNode? Spin = null, bool IsSolid = false) {
    public bool IsOnlyShadow => Shadows == ShadowMode.Only;

    public Bounds BoxOf(Bounds mesh) => mesh.Transformed(Matrix4.Pose(Position, Rotation, Scale));
}
