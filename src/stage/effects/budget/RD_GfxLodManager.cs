/*
 * Switches the limiting of effects on and off, and hands effects, budget and player position to
 * one condition object that does the rest. Init ties the quality level of the device to the tier.
 * After that the work is done in Update, and only with a config set and enableLod on. The position
 * comes either straight from SetReferencePosition or from a transform that Update follows.
 */
using System.Numerics;
using Engine;
using Engine.Scenes;
using Vexmoor.Base;
using ZkQS;

namespace Client.Stage;

/// <summary>Keeps the particles of all effects within what the machine can do. Scripts switch it on.</summary>
public sealed class RD_GfxLodManager : Singleton<RD_GfxLodManager> {
    const float changeThreshold = 0.1f;                 // metres that the player walks unnoticed

    /// <summary>Without it nothing is ever hidden.</summary>
    public RD_GfxLodConfig? config;
    public RD_GfxLodOverrideTable? overrideTable;
    /// <summary>Effects come back below this part of the budget.</summary>
    public float exitHysteresis = 0.95f;
    public bool enableDistanceDegrading = true;
    public bool enableLod;

    readonly IRD_GfxLodCondition lodCondition = new RD_GfxLodCondition_TotalImportance();
    Transform? _playerTransform;
    Vector3 _lastPosition;
    bool _lodWasEnabled;

    /// <summary>
    /// The event only tells of changes, so the present level is passed on by hand before the
    /// condition starts. The check at the top keeps the handler from being added twice.
    /// </summary>
    public override bool Init() {
        if (IsInited) return true;
        var device = QS_DevicesLevel.GetInstance();
        device.QualityChange += OnQualityChange;
        OnQualityChange((int)device.GetQualityLevel());
        lodCondition.Init(this);
        return base.Init();
    }

    public override void Uninit() {
        lodCondition.Uninit();
        if (IsInited) QS_DevicesLevel.GetInstance().QualityChange -= OnQualityChange;
        base.Uninit();
    }

    /// <summary>
    /// Takes back the switch, the budget, the position and the transform. The config, the override
    /// table, exitHysteresis and enableDistanceDegrading stay as they are.
    /// </summary>
    internal void ForgetScripts() {
        Stop();
        ClearManualBudget();
        ClearReferencePosition();
        ClearPlayerTransform();
    }

    /// <summary>
    /// The number is cast without a check, so the levels must run in the order of GfxDeviceTier: 0
    /// is Lowest, 4 is Ulta.
    /// </summary>
    public void OnQualityChange(int level) => RD_GfxDeviceProfile.SetTier((GfxDeviceTier)level);

    public void Start() => enableLod = true;

    /// <summary>Everything is shown again.</summary>
    public void Stop() {
        enableLod = false;
        lodCondition.RestoreAllEffects();
    }

    public void Toggle() { if (enableLod) Stop(); else Start(); }

    public void Update() {
        if (config == null) return;
        if (enableLod) {
            // Comes first, so that the condition works with the newest position.
            FollowPlayer();
            lodCondition.OnUpdate();
        } else if (_lodWasEnabled) lodCondition.RestoreAllEffects();
        // enableLod is public and can be cleared without Stop. Remembering its last value lets the
        // next Update restore the effects once in that case, and not at every step after it.
        _lodWasEnabled = enableLod;
    }

    public void Register(RD_Gfx gfx) => lodCondition.RegisterGfx(gfx);

    public void UnRegister(RD_Gfx gfx) => lodCondition.UnregisterGfx(gfx);

    public void SetConfig(RD_GfxLodConfig? cfg) => config = cfg;

    public void SetOverrideConfig(RD_GfxLodOverrideTable? table) => overrideTable = table;

    /// <summary>So many particles, whatever the machine can do.</summary>
    public void SetManualBudget(int budget) => lodCondition.manualBudget = budget;

    public void ClearManualBudget() => lodCondition.manualBudget = -1;

    // ---- where the player is ----

    public void SetReferencePosition(Vector3 position) => lodCondition.SetReferencePosition(position);

    public void ClearReferencePosition() => lodCondition.ClearReferencePosition();

    public void SetPlayerTransform(Transform? player) => _playerTransform = player;

    public void ClearPlayerTransform() => _playerTransform = null;

    public Transform? GetPlayerTransform() => _playerTransform;

    /// <summary>
    /// Height is left out, so a jump on the spot changes nothing. The last position only moves when
    /// it is passed on, so small steps add up: after two steps of 0.06 one way the distance is 0.12
    /// and the position is sent.
    /// </summary>
    void FollowPlayer() {
        if (!_playerTransform.Alive()) return;
        var here = _playerTransform.Position;
        if (Vector2.DistanceSquared(new(here.X, here.Z), new(_lastPosition.X, _lastPosition.Z)) <= changeThreshold * changeThreshold) return;
        _lastPosition = here;
        SetReferencePosition(here);
    }
}
