using Kestrix.Base;
using Kestrix.Core;
using Kestrix.GameHost.Metrics;
using Kestrix.Logging;
using MongoDB.Bson;

namespace Kestrix.GameHost;

/// <summary>How an entity ends: at once, after a while, or when all that it has been through is stored.</summary>
public partial class ServerEntity {
    const int _maxFailSaveTime = 30000;

    bool isLeaving, hasWithdrawn;
    int _failSaveTime = 1000;
    ulong _delayDestroyTimerId;

    /// <summary>From the first step of its end on; a hook of that must not bring it anywhere any more.</summary>
    internal bool IsEnding => isLeaving;

    /// <summary>
    /// Takes the entity out of the world. What is stored of it gets its last save if wanted; until the store has that, nobody can load the
    /// entity anew. The callback runs when all is over.
    /// </summary>
    public void Destroy(bool writeDb, EntityDestroyReason reason = EntityDestroyReason.NORMAL, Action? cb = null) {
        if (isLeaving) throw new InvalidOperationException($"{this} is already destroyed");
        isLeaving = true;
        EngineMetrics.Instance.DecServerEntityAlive();
        Guard(() => OnDestroy(writeDb, reason));
        Withdraw(reason);
        CancelDelayDestroy();
        _entityStatusFlag |= ServerEntityStatusFlag.DESTROYED;
        RemoveAllTimers();
        if (GameServer.GetEntity(Id) == this) GameServer.EntityManager.RemoveEntity(Id); // by now another entity may have the id
        DetachChannels(reason != EntityDestroyReason.MIGRATE);
        if (writeDb && HasDocument && SaveInterval(1) > 0) GameServer.SavingEntityManager.AfterSaves(Id, () => SaveBeforeEnd(cb));
        else End(cb);
    }

    /// <summary>
    /// The entity leaves its place in the host: once, when the game's <see cref="OnDestroy"/> calls its base, or after it, whatever went wrong there.
    /// </summary>
    void Withdraw(EntityDestroyReason reason) {
        if (hasWithdrawn) return;
        hasWithdrawn = true;
        Guard(() => LeaveHost(reason));
    }

    /// <summary>The other end of <see cref="EnterHost"/>. What a game may override is guarded here, each by itself.</summary>
    private protected virtual void LeaveHost(EntityDestroyReason reason) { }

    void SaveBeforeEnd(Action? cb) {
        GameServer.SavingEntityManager.AddEntity(Id, this);
        TrySaveBeforeEnd(cb);
    }

    void TrySaveBeforeEnd(Action? cb) => Save((status, errmsg) => SaveEntityCallback(status, errmsg, cb));

    /// <summary>The last save has answered. A failed one is tried again and again, unless another server has the entity by now.</summary>
    public void SaveEntityCallback(bool status, string? errmsg, Action? cb) {
        if (status) {
            Log.Info($"{this} save successfully before destroy");
            EndSaving(cb);
            return;
        }
        Log.Fatal($"fail to save entity when destroy, {this}, trying saving again, err: {errmsg}");
        IfOwnerHasChanged(() => {
            Log.Error($"{this} belongs to another server by now; what it had is not saved any more");
            EndSaving(cb);
        }, () => {
            if (2 * _failSaveTime <= _maxFailSaveTime) _failSaveTime *= 2;
            TimerManager.Instance.AddTimer(TimeSpan.FromMilliseconds(_failSaveTime), _ => TrySaveBeforeEnd(cb));
        });
    }

    /// <summary>Each load of the document raises its term; a save of an earlier owner can never succeed.</summary>
    void IfOwnerHasChanged(Action changed, Action same) {
        try {
            var query = new BsonDocument("_id", Id);
            DbFindDoc(GameServer.DatabaseName, GlobalConst.ENTITIES_COLLECTION, query, new FindOptions { StrandKey = Id }, (ok, _, documents) => {
                bool hasChanged = ok && documents is [var document, ..]
                    && document.GetValue(FX_RESERVED_KEY_DB_TERM, null) is { IsNumeric: true } term && term.ToInt64() > __db_term__;
                if (hasChanged) changed();
                else same();
            });
        } catch (Exception e) {
            ExceptionHandler.Default.HandleException(e);
            same();
        }
    }

    void EndSaving(Action? cb) {
        End(null);
        GameServer.SavingEntityManager.RemoveEntity(Id); // whoever waited for the save goes on here
        cb.Tell();
    }

    void End(Action? cb) {
        Guard(LogoutAfterEnd);
        DestroyEntity();
        cb.Tell();
    }

    /// <summary>A player's figure tells the services here that it has left.</summary>
    private protected virtual void LogoutAfterEnd() { }

    /// <summary>Ends the entity after that time, with a last save. Only one end can be pending.</summary>
    public void DelayDestroy(TimeSpan timeSpan, EntityDestroyReason reason) {
        if (IsDestroyed()) return;
        if (_delayDestroyTimerId != 0) throw new InvalidOperationException($"{this} is to end already");
        _delayDestroyTimerId = StartDelayDestroy(timeSpan, reason);
    }

    public void CancelDelayDestroy() {
        if (_delayDestroyTimerId != 0) TimerManager.Instance.RemoveTimer(_delayDestroyTimerId);
        _delayDestroyTimerId = 0;
    }

    /// <summary>Counts the time of a pending end anew.</summary>
    public void ExtendDelayDestroy(TimeSpan timeSpan) {
        if (_delayDestroyTimerId == 0) {
            Log.Info($"{this} not in delay destroy state, ignore extend delay destroy");
            return;
        }
        CancelDelayDestroy();
        _delayDestroyTimerId = StartDelayDestroy(timeSpan, EntityDestroyReason.EXTEND_DELAY_DESTROY);
        Log.Info($"{this} extend delay destroy by {(int)timeSpan.TotalSeconds} seconds");
    }

    ulong StartDelayDestroy(TimeSpan timeSpan, EntityDestroyReason reason) => TimerManager.Instance.AddTimer(timeSpan, _ => {
        _delayDestroyTimerId = 0;
        if (!isLeaving) Destroy(true, reason);
    });
}
