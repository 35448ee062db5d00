/*
 * Keeps the id of the watching entity and its listener, and gives derived classes a guarded way to
 * report who enters and leaves. Init sets both fields, and TryReset clears them, after which news
 * is dropped without an error. What the listener throws goes to the default handler, so a caller's
 * loop over several entities goes on.
 */
using Kestrix.Base;
using Kestrix.Core;

namespace Kestrix.GameHost.AOI;

/// <summary>What watchers of both policies share: whom they work for.</summary>
public abstract class AbstractUpdateWatcher : IUpdateWatcher, IResettable {
    protected string _selfId = "";
    protected IWatchListener? _watchListener;

    public void Init(string selfId, IWatchListener listener) => (_selfId, _watchListener) = (selfId, listener);

    public string SelfId => _selfId;

    /// <summary>
    /// Registrations with collectors stay as they are, since a collector's set only changes through
    /// the collector's own methods.
    /// </summary>
    public virtual bool TryReset() {
        (_selfId, _watchListener) = ("", null);
        return true;
    }

    public abstract void AddToAOI(string entityId, IUpdateCollector collector);
    public abstract void RemoveFromAOI(string entityId, IUpdateCollector collector);
    public abstract void OnClientAttached();
    public abstract void Tick();
    public abstract void OnSubjectSpaceEntered(string entityId);
    public virtual void TearDown() { }
    public abstract List<string> EntitiesInView();
    public abstract bool IsInView(string entityId);

    /// <summary>What goes wrong with one entity keeps no other from being told.</summary>
    protected void NotifyEnter(string entityId, byte[]? properties, int length) {
        try {
            _watchListener?.OnNotifiedEntityEnter(entityId, properties, length);
        } catch (Exception e) {
            ExceptionHandler.Default.HandleException(e);
        }
    }

    protected void NotifyLeave(string entityId) {
        try {
            _watchListener?.OnNotifiedEntityLeave(entityId);
        } catch (Exception e) {
            ExceptionHandler.Default.HandleException(e);
        }
    }
}
