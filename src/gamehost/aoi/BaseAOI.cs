namespace Kestrix.GameHost.AOI.Internal;

/// <summary>One area of interest of an actor: a square round it that others come into and go out of.</summary>
class BaseAOI(AOIWorld world, AOIActor owner, string aid, AOISettings settings) : IDisposable {
    readonly string _aid = aid;
    protected readonly AOIWorld _aoiWorld = world;
    protected readonly AOIActor _owner = owner;
    readonly AOIFilter? _aoiFilter = settings.Filter;
    float _radius = settings.Radius;
    bool _actived;

    public string ID => _aid;
    public float Radius => _radius;
    protected bool IsActive => _actived;

    /// <summary>The area's bit in the notes of its owner.</summary>
    public uint AOIMask { get; set; }

    /// <summary>Whatever the geometry keeps for the area.</summary>
    public object? ReferencedAOINode { get; set; }

    public virtual void Dispose() => _aoiWorld.Implementation.RemoveAOI(_owner, this);

    protected virtual void OnActive() => _aoiWorld.Implementation.ActiveAOI(_owner, this);

    protected virtual void OnDeactive() => _aoiWorld.Implementation.DeactiveAOI(_owner, this);

    /// <summary>False when the radius stays as it was.</summary>
    public bool SetRadius(float value) {
        if (float.IsNaN(value)) value = 0;
        if (value == _radius || Math.Abs(value - _radius) <= float.Epsilon) return false;
        float old = _radius;
        _radius = value;
        if (IsZeroRadius(value)) Deactive();
        else if (_actived) _aoiWorld.Implementation.UpdateAoiRadius(_owner, this, old, value);
        else Active();
        return true;
    }

    public void Active() {
        if (_actived || IsZeroRadius(_radius)) return;
        _actived = true;
        OnActive();
    }

    public void Deactive() {
        if (!_actived) return;
        _actived = false;
        _owner.LoseAll(this);
        OnDeactive();
    }

    public static bool IsZeroRadius(float radius) => !(radius > float.Epsilon);

    public bool Filter(in AOIFilterParam param) => _aoiFilter == null || _aoiWorld.Ask(_aoiFilter, param);

    public void OnActorEnterAOI(AOIActor who) => _owner.Gain(this, who);

    public void OnActorLeaveAOI(AOIActor who) => _owner.Lose(this, who);
}
