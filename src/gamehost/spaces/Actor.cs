using System.Numerics;
using Kestrix.Common;
using Kestrix.Core;
using Kestrix.GameHost.AOI;
using Kestrix.GameHost.AOI.Internal;
using Kestrix.Logging;
using Kestrix.Property.Common;
using MessagePack;

namespace Kestrix.GameHost;

/// <summary>An entity's place, what it sees from there, and the way of all that it publishes to those who see it.</summary>
public sealed class Actor(string id, ArenaEntity entity) {
    const float Tolerance = 1e-4f;

    string _id = id;
    readonly ArenaEntity _entity = entity;
    IUpdateCollector? _updateCollector;
    EnterState _enterState;
    Vector3 _pos;
    Vector3 looked; // where it was when it was last found out who sees whom
    float _pitch, _yaw, _roll;
    AOIWorld? _world;

    public string Id => _id;
    public Vector3 Position => _pos;
    public float Pitch => _pitch;
    public float Yaw => _yaw;
    public float Roll => _roll;

    /// <summary>So far it may go before it is found out anew who sees whom: else somebody at the edge of sight comes and goes with each step.</summary>
    public float SightStep { get; set; }

    public EnterState SpaceEnterState => _enterState;
    public IUpdateCollector? UpdateCollector => _updateCollector;

    /// <summary>The entity has got another id before it began to live.</summary>
    internal void SetId(string id) => _id = id;

    public void InitializeCollector(AOINotifyPolicy policy, ICollectorTarget collectorTarget) {
        if (policy == AOINotifyPolicy.PUSH) {
            PushUpdateCollector push = ObjectPoolManager.Instance.GetObjectPool<PushUpdateCollector>().Get();
            push.InitWith(_id);
            _updateCollector = push;
        } else {
            PullUpdateCollector pull = ObjectPoolManager.Instance.GetObjectPool<PullUpdateCollector>().Get();
            pull.InitWith(_id, AOIConfig.PullUpdateInterval, collectorTarget);
            _updateCollector = pull;
        }
    }

    /// <summary>How many entities hear what this one publishes; its own watcher counts too.</summary>
    public int AOIWatcherNum() => _updateCollector?.WatcherNum() ?? 0;

    // What it publishes.

    public void Call<TArguments>(AOINotifyPolicy policy, RpcCallType callType, string methodName, TArguments arguments)
        where TArguments : struct, IRpcArguments =>
        Publish(UpdateCreator.CreateRpcCallUpdate(policy, callType, methodName, arguments));

    public void CallRaw(AOINotifyPolicy policy, RpcCallType callType, byte[]? message, int length) =>
        Publish(UpdateCreator.CreateRawUpdate(policy, callType, message, length));

    public void CallSys(AOINotifyPolicy policy, RpcCallType callType, byte[]? message, int length) =>
        Publish(UpdateCreator.CreateSysUpdate(policy, callType, message, length));

    public void SendPropertyUpdate(AOINotifyPolicy policy, in PropertyChange change) => Publish(UpdateCreator.CreatePropertyUpdate(policy, change));

    void Publish(IUpdates update) => _entity.UpdateCollector.AddUpdate(update);

    // Where it is.

    /// <summary>True when anything has changed by more than a hair. A place that is no number changes nothing.</summary>
    public bool ChangeTransform(float x, float y, float z, float pitch, float yaw, float roll, bool ignoreDir) {
        if (!float.IsFinite(x + y + z) || !ignoreDir && !float.IsFinite(pitch + yaw + roll)) {
            Log.Error($"{_entity} can't be at {x} {y} {z}, {pitch} {yaw} {roll}");
            return false;
        }
        bool hasMoved = Differs(x, _pos.X) || Differs(y, _pos.Y) || Differs(z, _pos.Z), hasTurned = false;
        if (hasMoved) _pos = new Vector3(x, y, z);
        if (!ignoreDir) hasTurned = Turn(ref _pitch, pitch) | Turn(ref _yaw, yaw) | Turn(ref _roll, roll);
        if (_pos != looked && _enterState == EnterState.ENTERED && Vector3.Distance(_pos, looked) >= SightStep) _world?.MoveActor(_id, looked = _pos);
        return hasMoved || hasTurned;
    }

    static bool Differs(float a, float b) => !(Math.Abs(a - b) < Tolerance);

    static bool Turn(ref float angle, float value) {
        if (!Differs(angle, value)) return false;
        angle = value;
        return true;
    }

    public void SerializeTransform(ref MessagePackWriter writer) {
        writer.Write(_pos.X);
        writer.Write(_pos.Y);
        writer.Write(_pos.Z);
        writer.Write(_pitch);
        writer.Write(_yaw);
        writer.Write(_roll);
    }

    /// <summary>The place that came with an image of the entity. Nobody is told.</summary>
    public void OnDeserializeTransform(float x, float y, float z, float pitch, float yaw, float roll) {
        if (float.IsFinite(x + y + z)) _pos = new Vector3(x, y, z);
        (_pitch, _yaw, _roll) = (pitch, yaw, roll);
    }

    // What it sees. All of this ends when it leaves its space.

    /// <summary>Enters the world of a space. Whoever sees whom now has been told when this returns.</summary>
    public void AttachAOI(bool isPrivate, AOIWorld world) {
        (_world, _enterState) = (world, EnterState.ENTERED);
        world.AddActor(_id, looked = _pos, isPrivate, null);
        if (_enterState == EnterState.ENTERED) _updateCollector?.NotifySubjectSpaceEntered();
    }

    public void DettachAOI() {
        _enterState = EnterState.LEAVE;
        _world?.RemoveActor(_id);
        if (_enterState == EnterState.LEAVE) _updateCollector?.TearDown();
    }

    public void AddAOI(string aoiName, float radius) => World?.AddAOI(_id, aoiName, new AOISettings { Radius = radius });

    public void RemoveAOI(string aoiName) => World?.RemoveAOI(_id, aoiName);

    public void SetAOIRadius(string aoiName, float radius) => World?.SetAOIRadius(_id, aoiName, radius);

    public void SetAOIRadius(float radius) => SetAOIRadius(AOIWorld.PRIMARY_AOI_NAME, radius);

    public void AddFollowee(string entityId) => World?.AddFollowee(_id, entityId);

    public void RemoveFollowee(string entityId) => World?.RemoveFollowee(_id, entityId);

    AOIWorld? World {
        get {
            if (_world == null) Log.Error($"{_entity} has never been in a space, so it sees nobody");
            return _world;
        }
    }
}
