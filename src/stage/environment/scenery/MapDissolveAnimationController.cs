/*
 * Collects the RD_MapDissolve groups of the scene once, at the start, and drives them all with one
 * timer. Space makes Begin note a start and a target for each group, and Advance moves
 * dissovleValue between the two within a second. At the end reverse and min are switched, and from
 * these two the next press reads which way each group goes.
 */
using Engine;
using Engine.Inputs;
using Engine.Maths;
using Engine.Scenes;

namespace Client.Stage;

/// <summary>Space lets all dissolving groups of the scene go, and the next time come back.</summary>
public sealed partial class MapDissolveAnimationController : Component {
    struct AnimationState { public RD_MapDissolve Instance; public float StartValue, TargetValue; }

    const float _animationDuration = 1, _edgeWidth = 0.01f;

    readonly List<AnimationState> _animationStates = [];
    List<RD_MapDissolve> _mapDissolveInstances = [];
    bool _isAnimationPlaying;
    float _animationTimer;

    protected override void OnStart() {
        _mapDissolveInstances = Scene.FindAll<RD_MapDissolve>();
        Log.Info($"Found {_mapDissolveInstances.Count} RimLine instances");
    }

    protected override void OnUpdate() {
        // A press during a run is passed over; the frame that begins a run also advances it.
        if (!_isAnimationPlaying && Input.WentDown(Key.Space)) Begin();
        if (_isAnimationPlaying) Advance();
    }

    /// <summary>
    /// A group that passes neither test, such as one with reverse false and min 0, goes from 0 to 0
    /// and is not switched.
    /// </summary>
    static bool IsGone(RD_MapDissolve group) => group.reverse && Calc.Near(group.min, 0);
    static bool IsThere(RD_MapDissolve group) => !group.reverse && Calc.Near(group.min, _edgeWidth);

    void Begin() {
        (_isAnimationPlaying, _animationTimer) = (true, 0);
        _animationStates.Clear();
        foreach (var group in _mapDissolveInstances)
            if (group.Alive()) _animationStates.Add(new() { Instance = group, StartValue = IsGone(group) ? 1 : 0, TargetValue = IsThere(group) ? 1 : 0 });
    }

    void Advance() {
        _animationTimer += Time.Delta;
        float part = Calc.Clamp(_animationTimer / _animationDuration, 0, 1);
        foreach (var state in _animationStates) if (state.Instance.Alive()) state.Instance.dissovleValue = Calc.Lerp(state.StartValue, state.TargetValue, part);
        if (part < 1) return;
        _isAnimationPlaying = false;
        foreach (var state in _animationStates) {
            var group = state.Instance;
            if (!group.Alive()) continue;
            // The else is needed: this branch makes the group pass IsThere, so a separate test
            // would switch it straight back.
            if (IsGone(group)) (group.dissovleValue, group.reverse, group.min) = (0, false, _edgeWidth);
            else if (IsThere(group)) (group.dissovleValue, group.reverse, group.min) = (1, true, 0);
        }
        Log.Info("Animations completed and states switched");
    }
}
