/*
 * Turns an emitter's particles and trails into world-space triangles and queues them as meshes.
 * Collect does this for a camera, unless the emitter is stopped or a ParticleGraphic has claimed
 * it through Shower; that graphic calls Write and TrailsToDraw itself, with the axes of its
 * canvas. The static writer serves all renderers, so Draw must pass on one batch before the next
 * one clears it.
 */
using Engine.Graphics;

namespace Engine.Effects;

/// <summary>How particles stand in the picture.</summary>
public enum ParticleLook {
    /// <summary>They turn to the camera.</summary>
    Billboard,
    /// <summary>They are drawn out along their way.</summary>
    Stretched,
    /// <summary>They lie flat.</summary>
    Horizontal,
    /// <summary>They stand upright and turn to the camera.</summary>
    Vertical,
    /// <summary>Each is a mesh.</summary>
    Mesh
}

/// <summary>Draws the emitter on its object. Its second material is that of the trails.</summary>
public sealed partial class ParticleRenderer : Renderer {
    static readonly TriangleWriter writer = new();

    ParticleEmitter? emitter;

    /// <summary>How particles stand in the picture.</summary>
    [Stored] public ParticleLook Look { get; set; }
    /// <summary>For <see cref="ParticleLook.Mesh"/>.</summary>
    [Stored] public Mesh? Mesh { get; set; }
    /// <summary>Length for each metre a second.</summary>
    [Stored] public float Stretch { get; set; } = 0.1f;

    /// <summary>
    /// Looked up again whenever the kept one is missing or no longer alive, so an emitter may come
    /// later or be exchanged; null while there is none.
    /// </summary>
    internal ParticleEmitter? Emitter => emitter.Alive() ? emitter : emitter = SceneObject.Get<ParticleEmitter>();

    /// <inheritdoc/>
    protected internal override void Collect(DrawQueue queue) {
        if (Emitter is not { Shower: null } e || e.IsStopped) return;
        var view = queue.View.WorldToView;
        if (e.Count > 0 && Material.Alive()) {
            // The first two rows of the world-to-view matrix are the camera's right and up in the
            // world.
            Write(writer, e, new(view[0, 0], view[0, 1], view[0, 2]), new(view[1, 0], view[1, 1], view[1, 2]));
            Draw(queue, Material);
        }
        if (TrailsToDraw(out var material) is { } trails) {
            // The last column of the inverse is where the view's origin lies in the world, which
            // is the eye.
            var eye = view.Inverse.C3;
            // Write clears the writer itself, but the trails only append to it.
            writer.Clear();
            trails.Write(writer, default, new(eye.X, eye.Y, eye.Z));
            Draw(queue, material);
        }
    }

    /// <summary>The trails of its particles, when there are any and a second material for them.</summary>
    internal ParticleTrails? TrailsToDraw(out Material material) {
        // May be null in spite of its type; callers may use it only when trails are returned.
        material = (Materials.Count > 1 ? Materials[1] : null)!;
        return material.Alive() && Emitter?.LivingTrails is { IsEmpty: false } trails ? trails : null;
    }

    private protected override Bounds OwnBounds => Emitter is { } e ? e.WorldBounds.Transformed(Transform.WorldToLocal) : default;
    internal override int BoundsVersion => base.BoundsVersion + (Emitter?.Version ?? 0);

    void Draw(DrawQueue queue, Material with) {
        // Checked before a mesh is taken, for instance for the Mesh look without a mesh.
        if (writer.Indices.Count == 0) return;
        var mesh = queue.TakeMesh();
        writer.Fill(mesh);
        // The vertices are in the world already, so the object's own matrix must not be applied
        // again.
        queue.Add(mesh, Matrix4.Identity, with, 0, GivenValues);
    }

    /// <summary>All particles as triangles in the world, for a picture with these axes.</summary>
    internal void Write(TriangleWriter to, ParticleEmitter e, Vector3 right, Vector3 up) {
        to.Clear();
        e.Look(out var sizes, out var colours);
        var world = e.Transform.LocalToWorld;
        // Particles simulated in the world keep their own size; others grow with the scale of the
        // object.
        var widths = e.WorldSpace ? Vector2.One : ParticleEmitter.Widths(world);
        var ahead = Vector3.Cross(right, up);
        foreach (ref readonly var p in e.Particles) {
            int at = ParticleEmitter.TableAt(p);
            // Half sizes, since Quad measures from the middle: size 2 with table value 0.5 gives
            // 0.5 to each side.
            var size = p.Size * widths * (sizes[at] / 2);
            Colour32 colour = colours[at];
            var place = e.WorldSpace ? p.Position : world.Point(p.Position);
            var (x, y) = Look switch {
                ParticleLook.Horizontal => (Vector3.UnitX, Vector3.UnitZ),
                ParticleLook.Vertical => (new Vector3(right.X, 0, right.Z).Normalized(), Vector3.UnitY),
                _ => (right, up)
            };
            if (Look == ParticleLook.Stretched) {
                var way = e.WorldSpace ? p.Velocity : world.Direction(p.Velocity);
                float speed = way.Length();
                // A slower particle has no dependable direction, and dividing by its speed could
                // fail at zero, so it stays a plain billboard.
                if (speed > 1e-4f) {
                    y = way / speed;
                    x = Vector3.Cross(y, ahead).Normalized();
                    // Flying straight along the line of sight leaves no sideways direction, as the
                    // cross product is then zero.
                    if (x == default) x = right;
                    // Half again: speed 10 with Stretch 0.1 adds 0.5 at both ends, 1 in all.
                    size.Y += speed * Stretch / 2;
                }
            } else if (p.Angle != 0) {
                // Turns both axes within their plane, so they stay at right angles: at 90 degrees
                // x becomes y, and y becomes -x.
                var (s, c) = MathF.SinCos(p.Angle * (MathF.PI / 180));
                (x, y) = (x * c + y * s, y * c - x * s);
            }
            if (Look != ParticleLook.Mesh) to.Quad(place, x * size.X, y * size.Y, colour, e.PictureOf(p));
            else if (Mesh.Alive()) {
                var turn = e.WorldSpace ? Turned(p) : e.Transform.Rotation * Turned(p);
                // Meshes need the full size, hence the doubling; the depth takes the width, as
                // sizes have two parts only.
                AddMesh(to, Mesh, Matrix4.Pose(place, turn, new(size.X * 2, size.Y * 2, size.X * 2)), colour);
            }
        }
    }

    /// <summary>
    /// The axis comes from the seed, so a particle keeps it from frame to frame: seed 8 gives (-2,
    /// 4, 1).
    /// </summary>
    static Quaternion Turned(in Particle p) => Quaternion.About(new Vector3(p.Seed % 7 - 3f, p.Seed % 5 + 1f, p.Seed % 3 - 1f), p.Angle);

    static void AddMesh(TriangleWriter to, Mesh mesh, in Matrix4 place, Colour32 colour) {
        int first = to.Positions.Count;
        var positions = mesh.InPlace<Vector3>(VertexData.Position);
        var uv = mesh.InPlace<Vector2>(VertexData.Uv0);
        // Vertices without a texture coordinate get zero, which keeps the writer's lists equally
        // long.
        for (int i = 0; i < positions.Length; i++) to.Add(place.Point(positions[i]), colour, i < uv.Length ? uv[i] : default);
        for (int part = 0; part < mesh.PartCount; part++) foreach (int i in mesh.IndicesOf(part)) to.Indices.Add(first + i);
    }
}
