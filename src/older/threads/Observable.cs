/*
 * Keeps a list of observers and tells them of a change only when a subclass has set changed, which
 * notifyObservers clears again.
 */
namespace Brenk.Common;

/// <summary>Tells its observers, the newest first, when something has changed. Any thread.</summary>
public class Observable {
    protected bool changed;

    readonly List<Observer> obs = [];
    readonly Lock olock = new();

    public void addObserver(Observer o) {
        ArgumentNullException.ThrowIfNull(o);
        lock (olock) if (!obs.Contains(o)) obs.Add(o);
    }

    public void deleteObserver(Observer o) { lock (olock) obs.Remove(o); }
    public void deleteObservers() { lock (olock) obs.Clear(); }
    public int countObservers() { lock (olock) return obs.Count; }
    public bool hasChanged() { lock (olock) return changed; }

    public void notifyObservers(object? arg = null) {
        Observer[] told;
        lock (olock) {
            if (!changed) return;
            changed = false;
            // Copied under the lock but called outside it, so observers may add or remove
            // themselves while being told; one removed meanwhile still gets this call.
            told = [.. obs];
        }
        for (int i = told.Length - 1; i >= 0; i--) try { told[i].update(this, arg); } catch (Exception e) { Engine.Log.Exception(e); }
    }
}
