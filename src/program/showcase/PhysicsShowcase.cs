using System.Numerics;
using Engine;
using Engine.Assets;
using Engine.Collisions;
using Engine.Effects;
using Engine.Graphics;
using Engine.Inputs;
using Engine.Maths;
using Engine.Scenes;

namespace Client.Showcase;

/// <summary>A ray shows what lies under the pointer, and a click drops a float there. It goes on by itself while nobody points.</summary>
public sealed partial class PhysicsShowcase : Component {
    const float IdleSeconds = 5, DropSeconds = 0.35f, DropHeight = 3, Radius = 0.3f, Sea = 0.05f;
    const int MostFloats = 90;

    // Roofs, stairs, crates, boats: where it drops them by itself.
    static readonly Vector3[] places = [
        new(-8, 6, 7), new(9.5f, 6, 7), new(1.5f, 4.6f, 11), new(6.2f, 0, -7),
        new(-2.8f, 4, 5.2f), new(10, 4, 5), new(-3.2f, 0, -4), new(-6, 6, 7.4f), new(2, 1, -3),
        new(5.4f, 5.05f, 1.6f), new(6.9f, 5.05f, 1.6f), new(12, 6, 8)
    ];

    static readonly Colour[] paints = [
        Colour.Parse("#C8563C"), Colour.Parse("#3FA7A3"), Colour.Parse("#FFB45A"), Colour.Parse("#2B5F8A"), Colour.Parse("#9DB35A")
    ];

    /// <summary>What is dropped.</summary>
    [Stored] public ObjectTemplate? Float { get; set; }
    /// <summary>Each float gets it in another colour.</summary>
    [Stored] public Material? Paint { get; set; }
    /// <summary>What it may knock over.</summary>
    [Stored] public ObjectTemplate? Crate { get; set; }
    /// <summary>Lies where the ray ends.</summary>
    [Stored] public Transform? Spot { get; set; }
    /// <summary>From the float in the air to the place below.</summary>
    [Stored] public LineRenderer? Line { get; set; }

    readonly List<RigidBody> floats = [];
    readonly List<Material> painted = [];
    readonly RandomSource random = new(7);
    SceneObject held = null!;
    Sign sign = null!;
    float idle = IdleSeconds, oldStep;
    int next, leg = 1;

    protected override void OnCreated() {
        var town = Scene.Load("town", SceneMode.Add);
        town?.Finish();
        for (int i = (town?.Scene?.RootCount ?? 0) - 1; i >= 0; i--)
            if (town!.Scene!.Root(i) is { Tag: "MainCamera" } eye) eye.DestroyNow();           // this scene has its own
        // What rocks in the wind pushes what lies on it.
        foreach (var moving in Scene.FindAll<Sway>()) {
            if (moving.SceneObject.Get<MeshRenderer>() is not { } shown) continue;
            moving.SceneObject.Add<RigidBody>().IsKinematic = true;
            moving.SceneObject.Add<MeshCollider>().Mesh = shown.Mesh;
        }
        (oldStep, Time.FixedDelta, Physics.AutoStep) = (Time.FixedDelta, 1 / 60f, true);

        foreach (var colour in paints) {
            var material = Paint!.Copy();
            material.SetColour("_Color", colour);
            painted.Add(material);
        }
        held = Make(0);
        held.Get<RigidBody>()!.DestroyNow();
        held.Get<Collider>()!.DestroyNow();
        sign = new SceneObject("Sign", held.Transform).Add<Sign>();
        sign.Transform.LocalPosition = new(0, 0.9f, 0);         // over what falls: below it would hide where to
        // A stack with steps on both sides, each a little askew: it stands until floats come.
        for (int row = 0; row < 4; row++)
            for (int i = 0; i < 4 - row; i++) {
                var place = new Vector3(4.4f + (i + row / 2f) * 1.15f, 1.3f + row * 0.93f, 1.6f);
                var crate = Crate!.Instantiate();
                crate.Name = "Crate";
                crate.Transform.SetPose(place, Quaternion.Euler(0, (i * 7 + row * 5) % 11 * 2 - 10, 0));
            }
    }

    protected override void OnUpdate() {
        bool isUsed = Input.MouseMovement != default || Input.Touches.Count > 0 || Input.IsDown(Key.MouseLeft);
        idle = isUsed ? 0 : idle + Time.RealDelta;
        bool byItself = idle >= IdleSeconds;
        float way = (float)Time.SinceSceneLoad / DropSeconds;
        Aim(byItself ? Wander(way) : Input.Touches.Count > 0 ? Input.Touches[0].Position : Input.MousePosition);
        bool arrives = (int)way != leg;
        leg = (int)way;
        if (held.Active && (byItself ? arrives : Input.WentDown(Key.MouseLeft))) Drop();
    }

    // The sea carries them.
    protected override void OnFixedStep() {
        foreach (var body in floats) {
            float depth = Calc.Clamp((Sea + Radius - body.Transform.Position.Y) / (2 * Radius), 0, 1);
            if (depth > 0) body.Velocity += (new Vector3(0, 9.81f * 2.2f * depth, 0) - body.Velocity * (2.5f * depth)) * Time.FixedDelta;
        }
    }

    protected override void OnDestroyed() {
        (Time.FixedDelta, Physics.AutoStep) = (oldStep, false);
        foreach (var material in painted) material.Destroy();
    }

    // From place to place, a little beside where it was the last time.
    static Vector2 Wander(float way) {
        float part = way % 1;
        return Vector2.Lerp(PlaceOf((int)way), PlaceOf((int)way + 1), part * part * (3 - 2 * part));
    }

    static Vector2 PlaceOf(int number) {
        var beside = new Vector3(Calc.Noise(number * 0.73f, 0) - 0.5f, 0, Calc.Noise(0, number * 0.91f) - 0.5f) * 1.2f;
        var at = Camera.Main!.WorldToScreen(places[number % places.Length] + beside);
        return new(at.X, at.Y);
    }

    void Aim(Vector2 point) {
        var camera = Camera.Main!;
        bool meets = Physics.RayCast(camera.ScreenRay(point), out var seen, 120);
        // From there up, and down again to the first thing below.
        var top = seen.Point + seen.Normal * Radius + new Vector3(0, DropHeight, 0);
        CastHit below = default;
        meets = meets && Physics.RayCast(new(top, -Vector3.UnitY), out below, 60);
        held.Active = Spot!.SceneObject.Active = Line!.SceneObject.Active = meets;
        if (!meets) return;
        held.Transform.Position = top;
        Spot.SetPose(below.Point + below.Normal * 0.03f, Quaternion.Look(-below.Normal, Vector3.UnitZ));
        Line.SetPoints([top, below.Point]);
        sign.Text = $"{below.Collider!.Name.TrimEnd(" 0123456789".ToCharArray())}  <color=#FFB45A>{below.Distance:0.0} m</color>";
    }

    void Drop() {
        var dropped = Make(next);
        dropped.Transform.Position = held.Transform.Position;
        dropped.Transform.EulerAngles = new(random.Range(0f, 360f), 0, random.Range(0f, 360f));
        floats.Add(dropped.Get<RigidBody>()!);
        held.Get<MeshRenderer>()!.Material = painted[++next % painted.Count];
        if (floats.Count <= MostFloats) return;
        floats[0].SceneObject.Destroy();
        floats.RemoveAt(0);
    }

    SceneObject Make(int paint) {
        var made = Float!.Instantiate();
        made.Name = "Float";
        made.Get<MeshRenderer>()!.Material = painted[paint % painted.Count];
        return made;
    }
}
