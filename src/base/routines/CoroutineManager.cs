using System.Collections;
using Engine;
using Engine.Scenes;

namespace Vexmoor.Base;

/// <summary>
/// Runs at most 20 routines at once; the others wait for a place, in order. Also the lasting host for
/// anybody's plain routines.
/// </summary>
public sealed class CoroutineManager : Component {
    const int MaxNumber = 20;

    static long _id;
    static CoroutineManager? _instance;

    bool isLeaving;
    List<CoroutineHandler> _watting = null!;
    List<CoroutineHandler> _running = null!;
    Dictionary<long, CoroutineHandler> _mapping = null!;

    /// <summary>The one that woke up last; made on a lasting object when no scene has brought one.</summary>
    public static CoroutineManager Instance {
        get {
            if (!_instance.Alive() && _instance is not { isLeaving: true })
                _instance = new SceneObject(nameof(CoroutineManager)) { Scene = Scene.Persistent }.Add<CoroutineManager>();
            return _instance;
        }
    }

    /// <summary>How many routines have a place.</summary>
    public int Number => _running.Count;

    public long idIncrement => ++_id;

    /// <summary>
    /// Takes the routine's first step inside the call. If it goes on, it gets a place, or waits for one:
    /// before the others when front is set.
    /// </summary>
    public CoroutineHandler StartCoroutineRequestInternal(IEnumerator enumerator, bool front) {
        if (isLeaving) return CoroutineHandler.Refused(enumerator);
        var handler = new CoroutineHandler(this, ++_id, enumerator);
        if (!enumerator.MoveNext()) {
            handler.isFinish = true;
            return handler;
        }
        _mapping.Add(handler.id, handler);
        if (_running.Count < MaxNumber) Run(handler);
        else if (front) _watting.Insert(0, handler);
        else _watting.Add(handler);
        return handler;
    }

    /// <summary>Ends a waiting or running routine; nothing for one that has ended.</summary>
    public void KillCoroutine(long id) {
        if (!_mapping.Remove(id, out var handler)) return;
        _running.Remove(handler);
        _watting.Remove(handler);
        handler.isFinish = true;
        var (it, self, finish) = (handler.it, handler.self, handler.Finish);
        handler.it = null;
        handler.self = null;
        handler.Finish = null;
        if (self != null) self.Stop();
        else (it as IDisposable)?.Dispose();            // it never got a place, so nobody else cleans up
        finish.Tell(handler);
    }

    protected override void OnCreated() {
        _instance = this;
        _watting = ListPool<CoroutineHandler>.Pop(MaxNumber);
        _running = ListPool<CoroutineHandler>.Pop(MaxNumber);
        _mapping = DictionaryPool<long, CoroutineHandler>.Pop(MaxNumber);
    }

    protected override void OnUpdate() {
        while (_running.Count < MaxNumber && _watting.Count > 0) {
            var first = _watting[0];
            _watting.RemoveAt(0);
            Run(first);
        }
    }

    protected override void OnDestroyed() {
        isLeaving = true;                               // what they start as they end would keep the program from ending
        foreach (long id in _mapping.Keys.ToArray()) KillCoroutine(id);         // those too that still wait for a place
        if (_instance == this) _instance = null;
    }

    void Run(CoroutineHandler handler) {
        handler.isFinish = false;
        _running.Add(handler);
        handler.Start();
        if (handler.isFinish) {                         // stopped within its first step here
            handler.self?.Stop();
            handler.self = null;
            return;
        }
        if (handler.self!.IsRunning) return;            // this object is not active: nothing will step it
        handler.self = null;
        KillCoroutine(handler.id);
    }
}
