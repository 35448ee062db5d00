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
        if (list.IsInvoking) throw new InvalidOperationException($"Fatal Error! DispatchEvent EventType:{type} Loop!");
        list.Invoke(arg);
    }

    sealed class EventHandlerList {
        readonly List<QorvEventHandler<T>> _eventList = new(50);

        int position;
        bool anyDead;

        public bool IsInvoking { get; private set; }

        public void Add(QorvEventHandler<T> handler) {
            if (!Revive(handler)) _eventList.Add(handler);
        }

        public void InsertFirst(QorvEventHandler<T> handler) {
            if (Revive(handler)) return;
            _eventList.Insert(0, handler);
            if (IsInvoking) position++;             // the running pass goes on where it was
        }

        public void Remove(QorvEventHandler<T> handler) {
            if (!IsInvoking) _eventList.Remove(handler);
            else if (_eventList.Contains(handler)) {
                handler.IsAlive = false;            // the running pass removes it at its end
                anyDead = true;
            }
        }

        public void Invoke(T? arg) {
            IsInvoking = true;
            for (position = 0; position < _eventList.Count; position++) {
                var handler = _eventList[position];
                if (Callbacks.HasEnded(handler.Action)) Remove(handler);
                if (!handler.IsAlive) continue;
                try {
                    handler.Action(arg);
                } catch (Exception e) {
                    Log.Error($"EntityEventComponnet.DispatchEvent error: {e.Message}, \nstack: {e.StackTrace}");
                }
            }
            if (anyDead) _eventList.RemoveAll(static handler => !handler.IsAlive);
            anyDead = false;
            IsInvoking = false;
        }

        bool Revive(QorvEventHandler<T> handler) {
            if (!_eventList.Contains(handler)) return false;
            handler.IsAlive = true;
            return true;
        }
    }
}
