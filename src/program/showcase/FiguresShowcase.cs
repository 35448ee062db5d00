using System.Collections;
using System.Numerics;
using Client.Stage;
using Engine;
using Engine.Assets;
using Engine.Graphics;
using Engine.Maths;
using Engine.Scenes;
using Vexmoor;
using Vexmoor.DOTSAnimation;

namespace Client.Showcase;

/// <summary>Somebody with a motion of their own.</summary>
[Stored] public sealed partial class BusyFigure {
    /// <summary>Where they stand.</summary>
    public Vector3 Place;
    /// <summary>Which way they look, in degrees.</summary>
    public float Turn = 180;
    /// <summary>Who it is, and what is in their hand, if anything.</summary>
    public Mesh? Body, Held;
    /// <summary>What they do, and what the sign over them calls it.</summary>
    public string Clip = "", Says = "";
}

/// <summary>Figures that jobs move, each with a motion of its own.</summary>
public sealed partial class FiguresShowcase : Component {
    const float PanelSeconds = 0.5f, SignHeight = 2.25f;

    readonly ShowcaseFiles files = new();
    readonly List<DOTSAnimator> animators = [];
    float panelTime;

    /// <summary>Who is there.</summary>
    [Stored] public List<BusyFigure> Figures { get; private set; } = [];
    /// <summary>What they are drawn with.</summary>
    [Stored] public Material? Look { get; set; }
    /// <summary>Tells what a frame costs.</summary>
    [Stored] public Caption? Costs { get; set; }

    protected override void OnStart() => StartRoutine(Open());

    IEnumerator Open() {
        yield return files.Open(withLook: false);
        DOTS_DotsAnimationProxy.Init();
        foreach (var figure in Figures) Add(figure);
    }

    void Add(BusyFigure figure) {
        var person = new SceneObject(figure.Says, Transform);
        person.Transform.SetPose(figure.Place, Quaternion.Euler(0, figure.Turn, 0));
        var body = Shape("Body", person.Transform, figure.Body, Look);
        Transform? hand = null;
        if (figure.Held != null) {                      // it hangs on a bone of which nobody has an object: the jobs bring this node there
            hand = new SceneObject("Grip", person.Transform).Transform;
            Shape("Held", hand, figure.Held, Asset.BuiltIn<Material>("Standard"));
        }
        var animator = new DOTSAnimator(body, figure.Says);
        animator.InitAnimatorAsync("human.vskf", isThere => { if (isThere && hand != null) animator.SetBoneMap(new() { ["DGripR"] = hand }); });
        animator.Play($"human_{figure.Clip}{DOTSAnimatorConst.Ext.AnimationClip}");
        animators.Add(animator);
        var sign = new SceneObject("Sign", person.Transform);
        sign.Transform.LocalPosition = new(0, SignHeight, 0);
        sign.Add<Sign>().Text = figure.Says;
    }

    static MeshRenderer Shape(string name, Transform above, Mesh? mesh, Material? look) {
        var shape = new SceneObject(name, above).Add<MeshRenderer>();
        (shape.Mesh, shape.Material) = (mesh, look);
        return shape;
    }

    protected override void OnUpdate() {
        files.Update();
        if ((panelTime -= Time.Delta) > 0 || !Costs.Alive() || DOTSAnimationManager.Instance is not { } manager) return;
        panelTime = PanelSeconds;
        Costs.Show(FormattableString.Invariant($"{manager.Updater.UpdateCount} figures take {manager.MainThreadSeconds * 1000:0.00} ms of the main thread"));
    }

    protected override void OnDestroyed() {
        foreach (var animator in animators) animator.Dispose();
        if (files.IsOurs) DOTS_DotsAnimationProxy.UnInit();
        files.Close();
    }
}
