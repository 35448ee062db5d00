/*
 * Each frame OnUpdate compares the current probes and Place with those shown last, and lays the
 * balls out anew only when one has changed. It puts one over each point of the chosen grid within
 * Reach. Ball keeps a pool that only grows, so balls left over are switched off.
 */
using System.Numerics;
using Engine;
using Engine.Graphics;
using Engine.Scenes;

namespace Client.Showcase;

/// <summary>A ball at each point round a place where light for moving things is stored. It is lit as they would be there.</summary>
public sealed partial class ProbeBalls : Component {
    const float Reach = 45, Height = 1.2f, Size = 0.9f; // metres

    readonly List<MeshRenderer> balls = [];
    (LightProbes?, Vector3) shown;

    [Stored] public Mesh? Mesh { get; set; }
    [Stored] public Material? Material { get; set; }

    public bool IsShown { get; set; }
    public Vector3 Place { get; set; }

    protected override void OnUpdate() {
        var now = (IsShown ? SceneEnvironment.Current.Probes : null, Place);
        if (now == shown) return;
        shown = now;
        int used = 0;
        if (now.Item1 is { } probes && Finest(probes) is { } grid)
            for (int z = 0; z < grid.Depth; z++)
                for (int x = 0; x < grid.Width; x++)
                    if (grid.GroundAt(x, z) is var ground && Vector3.Distance(ground, Place) < Reach)
                        Ball(used++).Transform.Position = ground with { Y = Math.Max(0, ground.Y) + Height };
        for (int i = 0; i < balls.Count; i++) balls[i].SceneObject.Active = i < used;
    }

    /// <summary>
    /// The last grid that holds Place wins, its borders excluded. Corner.Y is a world Z. Five
    /// points at a step of 2 span 8, as there are only four gaps between them.
    /// </summary>
    ProbeGrid? Finest(LightProbes probes) =>
        probes.Grids.LastOrDefault(g =>
            Place.X > g.Corner.X && Place.Z > g.Corner.Y
            && Place.X < g.Corner.X + (g.Width - 1) * g.Step && Place.Z < g.Corner.Y + (g.Depth - 1) * g.Step);

    /// <summary>
    /// Numbers must come in order from 0, so that a missing ball is the next in the list.
    /// </summary>
    MeshRenderer Ball(int number) {
        if (number < balls.Count) return balls[number];
        var ball = new SceneObject("Ball", Transform).Add<MeshRenderer>();
        (ball.Mesh, ball.Material, ball.Transform.LocalScale) = (Mesh, Material, new(Size));
        balls.Add(ball);
        return ball;
    }
}
