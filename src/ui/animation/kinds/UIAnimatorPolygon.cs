using Engine;
using Engine.Maths;
using Engine.UI;

namespace UIAnimation;

/// <summary>Between which shapes a polygon goes.</summary>
public enum PolygonAnimationType {
    /// <summary>From one regular shape to another.</summary>
    InitToTrarget = 1,
    /// <summary>From the shape that scripts have set to a regular one.</summary>
    DynamicToTarget,
    /// <summary>From a regular shape to the one that scripts have set.</summary>
    InitToDynamic,
    /// <summary>From what it shows to the shape that scripts have set.</summary>
    DynamicToNextDynamic
}

/// <summary>Changes the shape of a polygon, such as a chart of abilities.</summary>
public sealed partial class UIAnimatorPolygon() : UIAnimator(1) {
    readonly List<float> distances = [];
    Polygon? m_kUIPolygon;

    [Stored] public PolygonAnimationType targetValType = PolygonAnimationType.InitToTrarget;
    /// <summary>How far out all corners of a regular shape lie.</summary>
    [Stored] public float InitVerticesDistances = 1, TargetVerticesDistances = 1;
    [Stored] public int sides = 3;

    /// <summary>That of the target, which gets one when it has none.</summary>
    public Polygon? UIPolygon => Target is not { } o ? null
        : m_kUIPolygon.Alive() && m_kUIPolygon.SceneObject == o ? m_kUIPolygon : m_kUIPolygon = o.GetAndAddComponent<Polygon>();

    /// <summary>Goes from one regular shape to another.</summary>
    public void Animate(float from, float to) { if (Play(true)) (InitVerticesDistances, TargetVerticesDistances) = (from, to); }

    protected override void OnPlay() => OnStartPlay();
    protected override void OnStartPlay() => Draw(0);
    public override void OnRemove() => Draw(1);
    public override void OnTargetChanged() { }
    protected override void Interpolate(float[] args) => Draw(args[0]);

    void Draw(float way) {
        if (UIPolygon is not { } polygon) return;
        var target = polygon.TargetDistances;
        int count = targetValType is PolygonAnimationType.InitToTrarget or PolygonAnimationType.InitToDynamic ? sides : polygon.TargetSides;
        distances.Clear();
        for (int i = 0; i <= count; i++) distances.Add(targetValType switch {
            PolygonAnimationType.InitToTrarget => Between(InitVerticesDistances, TargetVerticesDistances),
            PolygonAnimationType.DynamicToTarget => i < target.Count ? Between(target[i], TargetVerticesDistances) : 1,
            PolygonAnimationType.InitToDynamic => i < target.Count ? Between(InitVerticesDistances, target[i]) : 0,
            _ => i < target.Count ? Between(i < polygon.Distances.Count ? polygon.Distances[i] : InitVerticesDistances, target[i]) : InitVerticesDistances
        });
        polygon.Draw(count, distances);

        float Between(float from, float to) => from + (to - from) * way;
    }
}
