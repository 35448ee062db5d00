using System.Collections;
using System.Numerics;
using Client.Stage;
using Engine;
using Engine.Assets;
using Engine.Graphics;
using Engine.Inputs;
using Engine.Maths;
using Engine.Scenes;
using Vexmoor;
using Vexmoor.DOTSAnimation;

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
/// A feast in the harbour: three hundred people whom jobs move, out of step with each other, some with a sword in their hand. Keys let all of them do
/// something else. The camera looks at all of them, then goes along with one; the space bar brings the next view.
/// </summary>
public sealed partial class CrowdShowcase : Component {
    const float ClipSpeed = 1.3f, RunSpeed = 4, ChildSize = 0.68f, ViewSeconds = 8, PanelSeconds = 0.5f;

    static readonly (Key Key, string Clip, float Speed)[] clips = [
        (Key.Digit1, "walk", ClipSpeed), (Key.Digit2, "run", RunSpeed), (Key.Digit3, "idle", 0),
        (Key.Digit4, "greet", 0), (Key.Digit5, "sweep", 0), (Key.Digit6, "hammer", 0),
        (Key.Digit7, "fish", 0), (Key.Digit8, "sit", 0)
    ];

    sealed class Walker {
        public required Transform Place;
        public required DOTSAnimator Animator;
        public required CrowdWay Way;
        public float Start, Aside, Size, Pace;
    }

    readonly RandomSource random = new(7);
    readonly ShowcaseFiles files = new();
    readonly List<Walker> walkers = [];
    Vector3 eyePlace;
    Quaternion eyeTurn;
    float viewTime, panelTime, speed = ClipSpeed;
    double gone;                                        // metres at the speed of the clip
    int view;

    /// <summary>Who goes there.</summary>
    [Stored] public List<Mesh> People { get; private set; } = [];
    /// <summary>What they are drawn with.</summary>
    [Stored] public Material? Look { get; set; }
    /// <summary>In every third hand.</summary>
    [Stored] public Mesh? Sword { get; set; }
    /// <summary>Where they go.</summary>
    [Stored] public List<CrowdWay> Ways { get; private set; } = [];
    /// <summary>Looks at them.</summary>
    [Stored] public Camera? Eye { get; set; }
    /// <summary>Tells what a frame costs.</summary>
    [Stored] public Caption? Costs { get; set; }

    protected override void OnStart() {
        if (Eye.Alive()) (eyePlace, eyeTurn) = (Eye.Transform.Position, Eye.Transform.Rotation);
        StartRoutine(Open());
    }

    IEnumerator Open() {
        yield return files.Open(withLook: false);
        DOTS_DotsAnimationProxy.Init();
        DOTSAnimationManager.Instance!.Updater.MeasuresSteps = true;
        foreach (var way in Ways) for (int i = 0; i < way.People; i++) Add(way, i);
    }

    void Add(CrowdWay way, int number) {
        var person = new SceneObject("Person", Transform);
        bool isChild = random.Range(0, 8) == 0;
        float size = isChild ? ChildSize * random.Range(0.92f, 1.1f) : random.Range(0.94f, 1.05f);
        float shade = random.Range(0.8f, 1.08f), warm = random.Range(-0.06f, 0.06f);
        person.Transform.LocalScale = new(size);
        var body = new SceneObject("Body", person.Transform).Add<MeshRenderer>();
        (body.Mesh, body.Material) = (People[random.Range(0, People.Count)], Look);
        body.Values.SetColour("_BaseColor", new(shade + warm, shade, shade - warm));
        Transform? hand = walkers.Count % 3 == 0 && !isChild ? Grip(person.Transform) : null;
        var animator = new DOTSAnimator(body, "Person");
        animator.InitAnimatorAsync("human.vskf", isThere => { if (isThere && hand != null) animator.SetBoneMap(new() { ["DGripR"] = hand }); });
        var walker = new Walker {
            Place = person.Transform, Animator = animator, Way = way,
            Start = (number + random.Range(-0.22f, 0.22f)) / way.People, Aside = random.Range(-0.1f, 0.1f),
            Size = size, Pace = way.Speed / ClipSpeed / size
        };
        walkers.Add(walker);
        Play(walker, "walk");
    }

    // It hangs on a bone of which nobody has an object: the jobs bring this node there.
    Transform Grip(Transform person) {
        var grip = new SceneObject("Grip", person);
        var sword = new SceneObject("Sword", grip.Transform).Add<MeshRenderer>();
        (sword.Mesh, sword.Material) = (Sword, Asset.BuiltIn<Material>("Standard") ?? Look);
        return grip.Transform;
    }

    void Play(Walker walker, string clip) {
        walker.Animator.Play($"human_{clip}{DOTSAnimatorConst.Ext.AnimationClip}");
        walker.Animator.SetSpeed(clip is "walk" or "run" ? walker.Pace : random.Range(0.9f, 1.1f));
        walker.Animator.SetTime(random.Range(0, 1f));
    }

    protected override void OnUpdate() {
        files.Update();
        foreach (var (key, clip, wanted) in clips) {
            if (!Input.WentDown(key)) continue;
            speed = wanted;
            foreach (var walker in walkers) Play(walker, clip);
        }
        gone += Time.Delta * speed / ClipSpeed;
        foreach (var w in walkers) {
            var (place, ahead) = At(w.Way, w.Start, (float)(gone % 86400), w.Aside);
            w.Place.SetPose(place, Quaternion.Look(ahead, Vector3.UnitY));
        }
        if ((panelTime -= Time.Delta) > 0 || !Costs.Alive() || DOTSAnimationManager.Instance is not { } manager) return;
        panelTime = PanelSeconds;
        var (times, poses, bones) = manager.Updater.StepSeconds;
        string jobs = FormattableString.Invariant($"times {times * 1000:0.00} ms, poses {poses * 1000:0.00} ms, bones {bones * 1000:0.00} ms");
        string main = FormattableString.Invariant($"{manager.MainThreadSeconds * 1000:0.00} ms");
        Costs.Show($"{manager.Updater.UpdateCount} people: {jobs} beside the main thread, which gives {main}");
    }

    protected override void OnLateUpdate() {
        viewTime += Time.Delta;
        if (viewTime > ViewSeconds || Input.WentDown(Key.Space)) (view, viewTime) = (view + 1, 0);
        if (!Eye.Alive() || walkers.Count == 0) return;
        if (view % 2 == 0) {
            Eye.Transform.SetPose(eyePlace + new Vector3(viewTime * 0.12f, 0, 0), eyeTurn);
            return;
        }
        // Along with one of those on the side of the sea.
        var seen = walkers[view * 37 % Ways[0].People].Place.Position;
        Eye.Transform.Position = new Vector3(seen.X + 1.4f, seen.Y + 2.1f, Math.Min(seen.Z, 1.2f) - 3.4f);
        Eye.Transform.LookAt(seen + new Vector3(0, 0.7f, 0));
    }

    protected override void OnDestroyed() {
        foreach (var walker in walkers) walker.Animator.Dispose();
        if (DOTSAnimationManager.Instance is { } animations) animations.Updater.MeasuresSteps = false;      // the game's own go faster without
        if (files.IsOurs) DOTS_DotsAnimationProxy.UnInit();
        files.Close();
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
