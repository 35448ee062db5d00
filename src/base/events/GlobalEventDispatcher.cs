/*
 * Keeps one ordered list of handlers for each event id and runs it inside the dispatching call.
 * Registration creates the list on demand, and a handler has at most one place in it. While a list
 * runs, removal only marks a handler as dead, and the end of the pass unlinks it, so the walk
 * never loses its next node. Nothing here locks.
 */
using Client.Base;
using Engine;

namespace GlobalEvent;

/// <summary>Calls the handlers of an event id in order.</summary>
public sealed class GlobalEventDispatcher<T> {
    readonly Dictionary<int, EventHandlerList> _events = [];

    public void Init() { }

    public void Deinit() => _events.Clear();

    /// <summary>Appends the handler, or puts it before all others.</summary>
    public void RegisterEvent(int type, QorvEventHandler<T>? handler, bool isFirst) {
        if (handler == null) {
            Log.Error($"handler is nill, evenType={type}");
            return;
        }
        if (!_events.TryGetValue(type, out var list)) _events.Add(type, list = new EventHandlerList());
        if (isFirst) list.InsertFirst(handler);
        else list.Add(handler);
    }

    public void UnregisterEvent(int type, QorvEventHandler<T>? handler) {
        if (handler != null && _events.TryGetValue(type, out var list)) list.Remove(handler);
    }

    /// <summary>Runs the handlers. The same id cannot be dispatched again from inside.</summary>
    public void DispatchEvent(int type, T? arg) {
        if (!_events.TryGetValue(type, out var list)) return;
        // A handler of id 1 may dispatch id 2, but 1 again throws here. Unless the handler catches
        // that itself, Invoke logs it and goes on with the next handler.
        if (list.IsInvoking) throw new InvalidOperationException($"Fatal Error! DispatchEvent EventType:{type} Loop!");
        list.Invoke(arg);
    }

    sealed class EventHandlerList {
        readonly LinkedList<QorvEventHandler<T>> _eventList = [];
        readonly Dictionary<QorvEventHandler<T>, LinkedListNode<QorvEventHandler<T>>> others = [];     // those that are in another list, too
        readonly List<QorvEventHandler<T>> dead = [];

        public bool IsInvoking { get; private set; }

        public void Add(QorvEventHandler<T> handler) {
            if (!Revive(handler)) _eventList.AddLast(NewPlace(handler));
        }

        public void InsertFirst(QorvEventHandler<T> handler) {
            if (!Revive(handler)) _eventList.AddFirst(NewPlace(handler));
        }

        public void Remove(QorvEventHandler<T> handler) {
            if (PlaceOf(handler) is not { } place) return;
            if (IsInvoking) {
                handler.IsAlive = false;                // the running pass removes it at its end
                dead.Add(handler);
                return;
            }
            _eventList.Remove(place);
            // A place from others goes with its entry. The handler's own Place stays, detached,
            // for NewPlace to use again.
            if (place != handler.Place) others.Remove(handler);
        }

        /// <summary>
        /// A node knows its list, so the handler's own place is found without a search.
        /// </summary>
        LinkedListNode<QorvEventHandler<T>>? PlaceOf(QorvEventHandler<T> handler) =>
            handler.Place?.List == _eventList ? handler.Place : others.Count > 0 ? others.GetValueOrDefault(handler) : null;

        /// <summary>
        /// A detached own node is reused, a handler without one gets its first, and one whose own
        /// node sits in another list gets an extra node, kept in others.
        /// </summary>
        LinkedListNode<QorvEventHandler<T>> NewPlace(QorvEventHandler<T> handler) {
            if (handler.Place is { List: null } left) return left;
            var place = new LinkedListNode<QorvEventHandler<T>>(handler);
            if (handler.Place == null) handler.Place = place; else others.Add(handler, place);
            return place;
        }

        public void Invoke(T? arg) {
            IsInvoking = true;
            // Handlers appended during the pass are still reached by it; those put in front are
            // not.
            for (var place = _eventList.First; place != null; place = place.Next) {
                var handler = place.Value;
                // With IsInvoking set this only marks the handler, so the next line skips it and
                // place.Next still works.
                if (Calls.HasEnded(handler.Action)) Remove(handler);
                if (!handler.IsAlive) continue;
                try {
                    handler.Action(arg);
                } catch (Exception e) {
                    Log.Error($"EntityEventComponnet.DispatchEvent error: {e.Message}, \nstack: {e.StackTrace}");
                }
            }
            IsInvoking = false;
            // One registered again during the pass is alive and keeps its place. One listed twice
            // is unlinked once, as the second Remove finds no place.
            foreach (var handler in dead) if (!handler.IsAlive) Remove(handler);
            dead.Clear();
        }

        /// <summary>
        /// True if the handler already has a place here: registering it again neither doubles nor
        /// moves it, even with isFirst.
        /// </summary>
        bool Revive(QorvEventHandler<T> handler) {
            handler.IsAlive = true;
            return PlaceOf(handler) != null;
        }
    }
}
