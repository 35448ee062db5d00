using System.Numerics;
using Engine;
using Engine.Assets;
using Engine.Graphics;
using Engine.Inputs;
using Engine.Maths;
using Engine.Motion;
using Engine.Scenes;

namespace Client.Showcase;

/// <summary>People that go to and fro between two places.</summary>
[Stored] public sealed partial class CrowdWay {
    /// <summary>The ends of the way.</summary>
    public Vector3 From, To;
    /// <summary>From those who go to those who come back.</summary>
    public float Width = 1;
    /// <summary>How many there are.</summary>
    public int People;
    /// <summary>Metres a second.</summary>
    public float Speed = 1.3f;
}

/// <summary>
/// A feast in the harbour: three hundred people out of step with each other. Some wave. Children take quicker steps.
/// The camera looks at all of them, then goes along with one; the space bar brings the next view.
/// </summary>
public sealed partial class CrowdShowcase : Component {
    const float ClipSpeed = 1.3f, ChildSize = 0.68f, ViewSeconds = 8;

    struct Walker { public Transform Place; public Animator Animator; public CrowdWay Way; public float Start, Aside, NextWave; public bool Waves; }

    static readonly int wave = Animator.IdOf("Wave"), free = Animator.IdOf("Free");

    readonly RandomSource random = new(7);
    readonly List<Walker> walkers = [];
    Vector3 eyePlace;
    Quaternion eyeTurn;
    float viewTime;
    int view;

    /// <summary>Who goes there.</summary>
    [Stored] public List<ObjectTemplate> People { get; private set; } = [];
    /// <summary>Where they go.</summary>
    [Stored] public List<CrowdWay> Ways { get; private set; } = [];
    /// <summary>Looks at them.</summary>
    [Stored] public Camera? Eye { get; set; }

    protected override void OnCreated() {
        foreach (var way in Ways) for (int i = 0; i < way.People; i++) Add(way, i);
        if (Eye.Alive()) (eyePlace, eyeTurn) = (Eye.Transform.Position, Eye.Transform.Rotation);
    }

    void Add(CrowdWay way, int number) {
        var person = People[random.Range(0, People.Count)].Instantiate();
        bool isChild = random.Range(0, 8) == 0;
        float size = isChild ? ChildSize * random.Range(0.92f, 1.1f) : random.Range(0.94f, 1.05f);
        person.Transform.LocalScale = new(size);
        var animator = person.Get<Animator>()!;
        animator.Play("Walk", at: random.Range(0, 0.99f));
        animator.Speed = way.Speed / ClipSpeed / size;
        float shade = random.Range(0.8f, 1.08f), warm = random.Range(-0.06f, 0.06f);
        person.GetBelow<SkinnedRenderer>()!.Values.SetColour("_Color", new(shade + warm, shade, shade - warm, 1));
        walkers.Add(new() {
            Place = person.Transform, Animator = animator, Way = way, Start = (number + random.Range(-0.22f, 0.22f)) / way.People,
            Aside = random.Range(-0.1f, 0.1f), NextWave = random.Range(1, 40f),
        });
    }

    protected override void OnUpdate() {
        float time = (float)(Time.SinceSceneLoad % 86400);
        for (int i = 0; i < walkers.Count; i++) {
            var w = walkers[i];
            var (place, ahead) = At(w.Way, w.Start, time, w.Aside);
            w.Place.SetPose(place, Quaternion.Look(ahead, Vector3.UnitY));
            if (time < w.NextWave) continue;
            w.Waves = !w.Waves;
            w.NextWave = time + (w.Waves ? random.Range(1.8f, 3) : random.Range(12, 50f));
            w.Animator.Play(w.Waves ? wave : free, 1, fade: 0.3f);
            walkers[i] = w;
        }
    }

    protected override void OnLateUpdate() {
        viewTime += Time.Delta;
        if (viewTime > ViewSeconds || Input.WentDown(Key.Space)) (view, viewTime) = (view + 1, 0);
        if (!Eye.Alive()) return;
        if (view % 2 == 0) {
            Eye.Transform.SetPose(eyePlace + new Vector3(viewTime * 0.12f, 0, 0), eyeTurn);
            return;
        }
        // Along with one of those on the side of the sea.
        var seen = walkers[view * 37 % Ways[0].People].Place.Position;
        Eye.Transform.Position = new Vector3(seen.X + 1.4f, seen.Y + 2.1f, Math.Min(seen.Z, 1.2f) - 3.4f);
        Eye.Transform.LookAt(seen + new Vector3(0, 0.7f, 0));
    }

    // Two straight ways with half a circle at each end.
    static (Vector3 Place, Vector3 Ahead) At(CrowdWay way, float start, float time, float aside) {
        var along = way.To - way.From;
        float length = along.Length(), radius = way.Width / 2, round = MathF.PI * radius, all = 2 * (length + round);
        along /= length;
        var side = new Vector3(-along.Z, 0, along.X);
        float at = (start * all + time * way.Speed) % all;
        bool isBack = at >= length + round;
        if (isBack) at -= length + round;
        var (from, forward, right) = isBack ? (way.To, -along, -side) : (way.From, along, side);
        float outward = radius + aside;
        if (at < length) return (from + forward * at + right * outward, forward);
        var (sin, cos) = MathF.SinCos((at - length) / radius);
        return (from + forward * length + (right * cos + forward * sin) * outward, forward * cos - right * sin);
    }
}
