using System.Diagnostics;
using System.Numerics;
using Kestrix.Base;
using Kestrix.Logging;

namespace Kestrix.GameHost.AOI.Internal;

/// <summary>
/// Interest management: knows which actors of one space see which, and tells each change once, when the operation that caused it is over. What a handler
/// of <see cref="AOIEventCallback"/> changes is told after that, in order. When handlers answer each other without end, the rest waits for
/// the next <see cref="Update"/>.
/// </summary>
public sealed class AOIWorld {
    public delegate void AOIChangedCallback(string observer, string subject, bool isEnter);

    /// <summary>The area that a radius without a name belongs to.</summary>
    public const string PRIMARY_AOI_NAME = "primary";

    internal const uint s_FolloweeMask = 0x80000000;

    const int MostRounds = 1000, MostLevels = 64;

    readonly Dictionary<string, AOIActor> _actors = [];
    readonly List<AOIActor> _pendingUpdateActors = [];
    readonly LinkedList<AOINotification> _pendingCallbacks = new();
    readonly bool _usePassiveUpdate;
    readonly long _updatePositionInterval;
    readonly Stopwatch _updatePositionStopWatch;
    readonly IAOIWorld _aoiWorldImpl;
    bool _invokingCallback;
    int rounds, levels;
    bool asking;

    /// <summary>One actor begins to see another, or no longer does.</summary>
    public event AOIChangedCallback? AOIEventCallback;

    /// <summary>With an interval, in milliseconds, moves wait for the first <see cref="Update"/> after it.</summary>
    public AOIWorld(AOIAlogrithm algroritm, long updatePositionInterval) {
        if (algroritm != AOIAlogrithm.CrossLinkedList) throw new ArgumentException($"Unknown AOI algroritm {(int)algroritm}");
        _aoiWorldImpl = new CrossLinkedListAOIWorld();
        _updatePositionInterval = updatePositionInterval;
        _usePassiveUpdate = updatePositionInterval > 0;
        _updatePositionStopWatch = Stopwatch.StartNew();
    }

    internal IAOIWorld Implementation => _aoiWorldImpl;

    public AOIActor? GetActor(string who) => _actors.GetValueOrDefault(who);

    public void AddActor(string who, Vector3 pos, bool isPrivate, object? userData) {
        CheckNotAsking();
        if (!IsPlace(pos)) throw new ArgumentException($"{pos} is no place for actor {who}", nameof(pos));
        if (_actors.ContainsKey(who)) throw new InvalidOperationException($"Duplicated actor {who}");
        var actor = new AOIActor(this, who, pos, isPrivate, userData);
        _actors.Add(who, actor);
        actor.EnterAOIWorld();
        Deliver();
    }

    /// <summary>All that still waits has been told when this returns, also inside a handler: the caller may then let the actor go.</summary>
    public void RemoveActor(string who) {
        CheckNotAsking();
        if (_actors.TryGetValue(who, out AOIActor? actor)) {
            actor.LeaveAOIWorld();
            _actors.Remove(who);
            actor.Dispose();
        }
        DeliverAll();
    }

    /// <summary>A position with a coordinate that is no number changes nothing.</summary>
    public void MoveActor(string who, Vector3 pos) {
        if (Find(who) is not { } actor) return;
        if (!IsPlace(pos)) {
            Log.Error($"{pos} is no place for actor {who}");
        } else if (!_usePassiveUpdate) {
            if (actor.Move(pos)) Deliver();
        } else {
            if (!actor.HasPendingPos) _pendingUpdateActors.Add(actor);
            actor.MarkPosChanged(pos);
        }
    }

    /// <summary>Applies the moves that wait, when it is time.</summary>
    public void Update() {
        CheckNotAsking();
        Deliver(); // what an earlier delivery has left
        if (!_usePassiveUpdate || _updatePositionStopWatch.ElapsedMilliseconds < _updatePositionInterval) return;
        _updatePositionStopWatch.Restart();
        foreach (AOIActor actor in _pendingUpdateActors) actor.ApplyPosChange();
        _pendingUpdateActors.Clear();
        Deliver();
    }

    public void AddAOI(string who, string aid, AOISettings settings) {
        if (Find(who) is not { } actor) return;
        actor.AddAOI(aid, settings);
        Deliver();
    }

    public void RemoveAOI(string who, string aid) {
        if (Find(who) is not { } actor) return;
        actor.RemoveAOI(aid);
        Deliver();
    }

    public void SetAOIRadius(string who, string aid, float radius) {
        if (Find(who) is not { } actor) return;
        actor.SetAOIRadius(aid, radius);
        Deliver();
    }

    /// <summary>From now on the actor sees the other one wherever that is.</summary>
    public void AddFollowee(string who, string interestActorId) {
        if (FindPair(who, interestActorId) is not ({ } actor, { } followee)) return;
        actor.AddFollowee(followee);
        Deliver();
    }

    public void RemoveFollowee(string who, string interestActorId) {
        if (FindPair(who, interestActorId) is not ({ } actor, { } followee)) return;
        actor.RemoveFollowee(followee);
        Deliver();
    }

    AOIActor? Find(string who, string unknown = "Actor not found, id = ") {
        CheckNotAsking();
        if (_actors.TryGetValue(who, out AOIActor? actor)) return actor;
        Log.Error(unknown + who);
        return null;
    }

    (AOIActor?, AOIActor?) FindPair(string who, string interestActorId) =>
        who != interestActorId && Find(who) is { } actor ? (actor, Find(interestActorId, "Interested actor not found, id = ")) : default;

    static bool IsPlace(Vector3 pos) => float.IsFinite(pos.X) && float.IsFinite(pos.Y) && float.IsFinite(pos.Z);

    /// <summary>A filter is asked in the middle of a move. One that fails lets nobody be seen.</summary>
    internal bool Ask(AOIFilter filter, in AOIFilterParam subject) {
        asking = true;
        try {
            return filter(subject);
        } catch (Exception e) {
            ExceptionHandler.Default.HandleException(e);
            return false;
        } finally {
            asking = false;
        }
    }

    void CheckNotAsking() {
        if (asking) throw new InvalidOperationException("A filter must not change the world that asks it.");
    }

    internal void Notify(string observer, string subject, bool isEnter) {
        LinkedListNode<AOINotification> node = InnerPool.s_AOINotificationPool.Rent() ?? new(new AOINotification());
        (node.Value.observer, node.Value.subject, node.Value.isEnter) = (observer, subject, isEnter);
        _pendingCallbacks.AddLast(node);
    }

    /// <summary>Inside a handler this leaves the work to the delivery that called it.</summary>
    void Deliver() {
        if (!_invokingCallback) DeliverAll();
    }

    /// <summary>Each round tells what the handlers of the round before have caused.</summary>
    void DeliverAll() {
        if (levels == MostLevels) return;
        if (levels++ == 0) rounds = 0;
        bool outer = _invokingCallback;
        _invokingCallback = true;
        for (int left = 0; _pendingCallbacks.First is { } node; left--) {
            if (left == 0) {
                left = _pendingCallbacks.Count;
                if (++rounds == MostRounds)
                    Log.Error($"{node.Value.observer} and {node.Value.subject} come into sight and leave it again and again, "
                    + "by what is done when they do; the rest is told later");
                if (rounds >= MostRounds) break;
            }
            (string observer, string subject, bool isEnter) = (node.Value.observer, node.Value.subject, node.Value.isEnter);
            _pendingCallbacks.RemoveFirst();
            node.Value.observer = node.Value.subject = "";
            InnerPool.s_AOINotificationPool.Return(node);
            AOIEventCallback.Each((observer, subject, isEnter), static (one, seen) => one(seen.observer, seen.subject, seen.isEnter));
        }
        _invokingCallback = outer;
        levels--;
    }
}
