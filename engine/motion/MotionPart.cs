using Engine.Assets;
using Engine.Graphics;
using Engine.Scenes;

namespace Engine.Motion;

/// <summary>Moves animators, timelines and puppets on in every frame.</summary>
internal sealed class MotionPart : EnginePart {
    /// <summary>All that are enabled in the tree.</summary>
    public static readonly ActiveList<Animator> Animators = new();

    /// <summary>Likewise.</summary>
    public static readonly ActiveList<TimelineDirector> Directors = new();

    /// <summary>Likewise.</summary>
    public static readonly ActiveList<PuppetGraphic> Puppets = new();

    /// <summary>In use while one animator is posed.</summary>
    public static readonly PoseRound Round = new();

    /// <summary>For a search, so that it makes no list.</summary>
    public static readonly List<SkinnedRenderer> SkinnedBelow = [];

    public override void Start() {
        AssetReader.Register(new MotionReader());
        FrameLoop.AddOwn(FrameStage.Animation, Step);
        VisibleObjects.Chosen = Skinning.Send;
    }

    public override void Stop() {
        Animators.Clear();
        Directors.Clear();
        Puppets.Clear();
        Round.Forget();
        VisibleObjects.Chosen = null;
        Skinning.Forget();
    }

    static void Step() {
        var all = Animators.Items;
        for (int i = 0; i < all.Count; i++) if (all[i] is { Graph: null } animator) animator.Move(Time.Delta);
        Animators.Close();
        var directors = Directors.Items;
        float real = Math.Min(Time.RealDelta, Time.LongestDelta);
        for (int i = 0; i < directors.Count; i++) directors[i]?.Step(Time.Delta, real);
        Directors.Close();
        var puppets = Puppets.Items;
        for (int i = 0; i < puppets.Count; i++) puppets[i]?.Follow(Time.Delta);
        Puppets.Close();
        Round.CallEvents();
    }
}
