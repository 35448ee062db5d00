/*
 * Compares the particle counts of all registered effects with a budget and is either watching or
 * degrading. While watching it looks only after an effect came or went; once the sum is over the
 * budget it degrades, and at each refresh interval gives the budget out again by score. Hidden
 * effects that can come back stay in _activeSet and still count, so the sum tells what showing
 * everything would cost. The others move to _deactiveSet. Init must come before OnUpdate, which
 * reads the manager.
 */
using System.Numerics;
using Engine;

namespace Client.Stage;

/// <summary>
/// Hides effects while the particles of all are more than the budget, those that matter least first. When there have been few enough for
/// half a second, what repeats or lasts comes back; what plays once has passed by then.
/// </summary>
public sealed class RD_GfxLodCondition_TotalImportance : IRD_GfxLodCondition {
    const float CalmSeconds = 0.5f;

    readonly HashSet<RD_Gfx> _activeSet = [], _deactiveSet = [];        // in the second: hidden ones that play once, and count no more
    readonly List<RD_Gfx> _sortBuffer = new(256);
    /// <summary>
    /// The index is the score. Sort keeps scores between 1 and MostScore, so bucket 0 stays empty.
    /// </summary>
    readonly List<RD_Gfx>[] _scoreBuckets = new List<RD_Gfx>[RD_GfxLodCalculator.MostScore + 1];
    RD_GfxLodManager _manager = null!;
    Vector3? _referencePosition;
    double _nextRefreshTime, _lastUpdateTime;
    float exitDegradingTimer;
    bool _isDirty, isDegrading, _distanceWasActive;

    public int manualBudget { get; set; } = -1;

    public void Init(RD_GfxLodManager manager) {
        _manager = manager;
        for (int i = 0; i < _scoreBuckets.Length; i++) _scoreBuckets[i] ??= [];
    }

    /// <summary>
    /// Forgets the effects without showing the hidden ones; RestoreAllEffects is what shows them.
    /// </summary>
    public void Uninit() {
        _activeSet.Clear();
        _deactiveSet.Clear();
        _sortBuffer.Clear();
        (isDegrading, _isDirty, exitDegradingTimer, _nextRefreshTime) = (false, false, 0, 0);
    }

    public void SetReferencePosition(Vector3 position) => _referencePosition = position;

    public void ClearReferencePosition() => _referencePosition = null;

    // ---- coming and going ----

    public void RegisterGfx(RD_Gfx gfx) {
        if (!gfx.Alive() || !gfx.SceneObject.Active) return;
        RD_GfxLodCalculator.InitLodData(gfx, _manager?.overrideTable);
        // While degrading, a newcomer up to Medium is hidden at once, as the next allocation may
        // be a whole refresh interval away.
        if (_activeSet.Add(gfx) && isDegrading && gfx.gfxImportance <= GfxImportance.Medium) gfx.HideForBudget(true);
        _isDirty = true;
    }

    public void UnregisterGfx(RD_Gfx gfx) {
        // A single & so that both removals run: an effect registered again after Drop is in both
        // sets.
        if (!_activeSet.Remove(gfx) & !_deactiveSet.Remove(gfx)) return;
        gfx.HideForBudget(false);
        _isDirty = true;
    }

    public void RestoreAllEffects() {
        foreach (var gfx in _deactiveSet) _activeSet.Add(gfx);
        _deactiveSet.Clear();
        _sortBuffer.Clear();
        _sortBuffer.AddRange(_activeSet);               // showing one may let others come
        foreach (var gfx in _sortBuffer) gfx.HideForBudget(false);
        _sortBuffer.Clear();
        (isDegrading, _isDirty, exitDegradingTimer, _nextRefreshTime) = (false, false, 0, 0);
    }

    // ---- how many there are ----

    public void OnUpdate() {
        // While degrading it goes on without any change, because the calm time has to be counted.
        if (_manager.config is not { } config || !_isDirty && !isDegrading) return;
        double now = Time.Game;
        if (isDegrading) {
            if (now < _nextRefreshTime) return;
            _nextRefreshTime = now + config.refreshInterval;
        }
        // The first time gives 0. A long pause while watching does no harm, since only a refresh
        // that finds it already degrading adds this to the timer.
        float passed = _lastUpdateTime > 0 ? (float)(now - _lastUpdateTime) : 0;
        (_lastUpdateTime, _isDirty) = (now, false);
        Refresh(config, now, passed);
    }

    void Refresh(RD_GfxLodConfig config, double now, float passed) {
        // A manual budget of 0 counts too and leaves only what is never downgraded.
        int budget = manualBudget >= 0 ? manualBudget : config.GetDevicePreset(RD_GfxDeviceProfile.CurrentTier)?.maxTotalParticles ?? int.MaxValue;
        long sum = 0;
        foreach (var gfx in _activeSet) if (gfx.Alive()) sum += gfx.gfxCachedParticleCount;
        if (!isDegrading) {
            if (sum <= budget) return;
            (isDegrading, _nextRefreshTime, exitDegradingTimer) = (true, now + config.refreshInterval, 0);
        } else if (_manager.exitHysteresis * budget > sum) {
            // The sum must be under a share of the budget, so that it doesn't flip at the border.
            // With 1000 and a hysteresis of 0.8, 790 counts as calm, while 900 sets the timer back
            // to 0.
            exitDegradingTimer += passed;
            if (exitDegradingTimer >= CalmSeconds) {
                ExitDegrading();
                return;
            }
        } else exitDegradingTimer = 0;
        RunPriorityAllocation(config, budget);
    }

    void ExitDegrading() {
        isDegrading = false;
        // Copies the set into the buffer, because Drop changes _activeSet during the loop.
        Sort();
        foreach (var gfx in _sortBuffer) {
            if (!gfx.gfxIsHidden) continue;
            if (ComesBack(gfx)) gfx.HideForBudget(false); else Drop(gfx);
        }
        _sortBuffer.Clear();
    }

    // ---- who stays ----

    void RunPriorityAllocation(RD_GfxLodConfig config, long left) {
        MeasureDistances(config);
        // Scores have to be set before Sort, which reads them.
        foreach (var gfx in _activeSet) gfx.gfxFinalScore = RD_GfxLodCalculator.ComputeScore(gfx, GfxSceneType.Social, config);
        Sort();
        foreach (var gfx in _sortBuffer) {
            if (!_activeSet.Contains(gfx)) continue;    // it ended with one that was hidden just now
            if (gfx.gfxImportance == GfxImportance.NeverDowngrade) {
                gfx.HideForBudget(false);
                // May take left below 0; then whatever may be hidden and still has particles to
                // pay for no longer fits.
                left -= gfx.gfxCachedParticleCount;
            } else if (gfx.gfxIsHidden && !ComesBack(gfx)) Drop(gfx);
            else if (left < gfx.gfxCachedParticleCount) {
                // One that doesn't fit takes nothing from left, so a smaller one after it may
                // stay. With 100 left and effects of 60, 50 and 30, the 50 is hidden and 10
                // remain.
                gfx.HideForBudget(true);
                if (!ComesBack(gfx)) Drop(gfx);
            } else if (!gfx.gfxIsHidden) left -= gfx.gfxCachedParticleCount;        // hidden ones wait until there is room for all
        }
    }

    // A beam has no particles that repeat, and is still there when it is calm.
    static bool ComesBack(RD_Gfx gfx) => gfx.isLoop || RD_GfxManager.Instance.Lasts(gfx);

    /// <summary>
    /// From here the effect no longer counts in the sum; RestoreAllEffects brings it back,
    /// UnregisterGfx forgets it.
    /// </summary>
    void Drop(RD_Gfx gfx) {
        _activeSet.Remove(gfx);
        _deactiveSet.Add(gfx);
    }

    // The highest scores first.
    void Sort() {
        _sortBuffer.Clear();
        foreach (var bucket in _scoreBuckets) bucket.Clear();
        // Sorting by buckets needs no comparisons; effects with equal scores come in the order of
        // the set.
        foreach (var gfx in _activeSet) if (gfx.Alive()) _scoreBuckets[Math.Clamp(gfx.gfxFinalScore, 1, RD_GfxLodCalculator.MostScore)].Add(gfx);
        for (int i = _scoreBuckets.Length - 1; i > 0; i--) _sortBuffer.AddRange(_scoreBuckets[i]);
    }

    void MeasureDistances(RD_GfxLodConfig config) {
        bool measures = _manager.enableDistanceDegrading && _referencePosition != null;
        // When measuring has just stopped, one more round runs to set the modifiers back to 0.
        if (!measures && !_distanceWasActive) return;
        _distanceWasActive = measures;
        foreach (var gfx in _activeSet) {
            if (!gfx.Alive()) continue;
            if (!measures) gfx.gfxDistanceModifier = 0;
            else if (gfx.gfxImportance is GfxImportance.Medium or GfxImportance.High && !gfx.gfxIsHidden)
                gfx.gfxDistanceModifier = Band(config, gfx.Transform.Position - _referencePosition!.Value);
        }
    }

    /// <summary>
    /// Height is left out, and squares are compared to save the root. With limits of 10, 20 and 40,
    /// an offset of 12 and 9 gives 225, between 100 and 400, so band 1.
    /// </summary>
    static int Band(RD_GfxLodConfig config, Vector3 away) {
        float squared = away.X * away.X + away.Z * away.Z;
        return squared < config.distanceNear * config.distanceNear ? 0
            : squared < config.distanceMid * config.distanceMid ? 1
            : squared < config.distanceFar * config.distanceFar ? 2
            : 3;
    }
}
