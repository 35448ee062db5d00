/*
 * Shows particle emitters as part of a canvas. After each late update it claims its emitters by
 * setting their Shower, which keeps ParticleRenderer from queueing them itself, and marks its
 * geometry for renewal. FillMesh then lets each emitter's renderer write world-space triangles
 * into the shared writer, and Add takes them into this object's space before the next batch clears
 * the writer. Disabling gives the emitters back.
 */
using Engine.Graphics;
using Engine.UI;

namespace Engine.Effects;

/// <summary>Draws emitters inside a canvas, in place of their renderers and with their materials.</summary>
public partial class ParticleGraphic : Graphic {
    static readonly TriangleWriter writer = new();
    static readonly ValueName mainTexture = "_MainTex";
    const float FarOff = 1e6f;                          // from there all bands lie flat in the canvas

    readonly List<ParticleEmitter> found = [];

    /// <summary>Empty: those below its object.</summary>
    [Stored] public List<ParticleEmitter> Emitters { get; set => field = value ?? []; } = [];

    /// <inheritdoc/>
    protected override void OnLateUpdate() {
        base.OnLateUpdate();
        Follow();
        MarkGeometry();
    }

    /// <inheritdoc/>
    protected override void OnDisabled() {
        base.OnDisabled();
        // An emitter that another graphic has claimed meanwhile keeps its new Shower.
        foreach (var emitter in found) if (emitter.Shower == this) emitter.Shower = null;
        found.Clear();
    }

    /// <inheritdoc/>
    protected override void FillMesh(UIMesh mesh) {
        var toLocal = Transform.WorldToLocal;
        foreach (var emitter in found) {
            if (!emitter.Alive() || emitter.SceneObject.Get<ParticleRenderer>() is not { } renderer) continue;
            if (emitter.Count > 0 && renderer.Material.Alive()) {
                renderer.Write(writer, emitter, Transform.Right, Transform.Up);
                Add(mesh, toLocal, renderer.Material);
            }
            // Asked apart from the particle count, as bands can outlast the particles that left
            // them.
            if (renderer.TrailsToDraw(out var material) is { } trails) {
                writer.Clear();
                trails.Write(writer, default, Transform.Position - Transform.Forward * FarOff);
                Add(mesh, toLocal, material);
            }
        }
    }

    void Add(UIMesh mesh, in Matrix4 toLocal, Material material) {
        mesh.Use(material.GetTexture(mainTexture), material);
        // The writer counts from 0, but the mesh may hold earlier batches: after 8 vertices, index
        // 2 becomes 10.
        int first = mesh.Vertices.Count;
        for (int i = 0; i < writer.Positions.Count; i++) {
            var uv = writer.Uv[i];
            mesh.Add(toLocal.Point(writer.Positions[i]), writer.Colours[i], new(uv.X, uv.Y, 0, m_ColorFulness), new(0, 0, 0, m_iExposureValue));
        }
        foreach (int i in writer.Indices) mesh.Triangles.Add(first + i);
    }

    void Follow() {
        // Released before the list is renewed, so that an emitter no longer in it is drawn by its
        // own renderer again.
        foreach (var emitter in found) if (emitter.Shower == this) emitter.Shower = null;
        if (Emitters.Count > 0) { found.Clear(); foreach (var e in Emitters) if (e.Alive()) found.Add(e); }
        else SceneObject.GetAllBelow(false, found);
        foreach (var emitter in found) emitter.Shower = this;
    }
}
