using System.Runtime.CompilerServices;
using Engine;
using Engine.Assets;
using Engine.Scenes;
using static Client.Scripts.Lua;

namespace Client.Scripts;

// What scripts have replaced in classes and objects of the program: it comes back when they end.
public sealed unsafe partial class LuaEnv {
    static int opened;

    readonly ConditionalWeakTable<object, Original> originals = [];
    readonly int ownNumber = Interlocked.Increment(ref opened);
    int replaced;

    /// <summary>What lay in one member of its owner before scripts wrote it for the first time.</summary>
    sealed class Original(int order, object? value, delegate*<object?, object?> get, delegate*<object?, object?, void> put) {
        // A scene that went isn't held by this; an asset that nobody else refers to would go.
        readonly object? value = value is EngineObject and not Asset ? new WeakReference(value) : value;

        public int Order => order;
        public Original? Next;

        Original? beforeScene;                          // what lay there before a scene wrote, if that is something else
        bool isLent;                                    // a scene has written there last

        public bool IsOf(delegate*<object?, object?, void> member) => (nint)put == (nint)member;

        /// <summary>A function of scripts that have ended lies there, or a scene has taken it away.</summary>
        public bool IsLost(object? owner) => get(owner) is Delegate now ? Calls.HasEnded(now) : isLent;

        /// <summary>Somebody writes there: a scene, or the game.</summary>
        public void Lend(object? owner, bool isToScene) {
            if (isToScene == isLent) return;
            isLent = isToScene;
            beforeScene = isToScene && get(owner) is var now && now != value ? new(order, now, get, put) : null;
        }

        /// <summary>As it was before the scene.</summary>
        public Original TakeBack() {
            var first = beforeScene ?? this;
            (isLent, beforeScene) = (false, null);
            return first;
        }

        public void PutBack(object? owner) {
            var link = value as WeakReference;
            object? first = link == null ? value : link.Target;
            if (first is EngineObject thing ? thing.Alive() : link == null) put(owner, first);
        }
    }

    /// <summary>For generated code, before a script sets a member of a class.</summary>
    [MethodImpl(MethodImplOptions.AggressiveInlining)]
    internal static void Keep(nint state, ref int kept, delegate*<object?, object?> get, delegate*<object?, object?, void> put) {
        var env = Of(state);
        if (kept == env.ownNumber) return;
        kept = env.ownNumber;
        env.Keep(null, get, put);
    }

    /// <summary>The same for a member of an object. The last one that was written is known at once.</summary>
    [MethodImpl(MethodImplOptions.AggressiveInlining)]
    internal static void Keep(nint state, object owner, ref long kept, delegate*<object?, object?> get, delegate*<object?, object?, void> put) {
        var env = Of(state);
        long both = (long)env.ownNumber << 32 | (uint)RuntimeHelpers.GetHashCode(owner);
        if (kept == both) return;
        kept = both;
        env.Keep(owner, get, put);
    }

    /// <summary>The same before it sets a function. One of a scene only stands in for the game's, which comes back when the scene ends.</summary>
    [MethodImpl(MethodImplOptions.AggressiveInlining)]
    internal static void Lend(nint state, object? owner, delegate*<object?, object?> get, delegate*<object?, object?, void> put) {
        var env = Of(state);
        if (env.scenes.Count == 0) return;
        var scene = lua_type(state, 2) == Nil ? env.CallerAt(state) : env.SceneOf(state, 2);
        env.Keep(owner, get, put)?.Lend(owner, scene != null);
    }

    Original? Keep(object? owner, delegate*<object?, object?> get, delegate*<object?, object?, void> put) {
        object key = owner ?? this;
        originals.TryGetValue(key, out var first);
        for (var one = first; one != null; one = one.Next) if (one.IsOf(put)) return one;
        object? value;
        try { value = get(owner); } catch (Exception) { return null; } // what can't be read can't be put back
        var original = new Original(++replaced, value, get, put);
        if (first == null) originals.Add(key, original);
        else (original.Next, first.Next) = (first.Next, original);
        return original;
    }

    readonly List<(Operation What, ICanEnd By)> asked = [];

    /// <summary>What a script has asked for doesn't come to those after it.</summary>
    internal static T? Asks<T>(nint state, T? what) where T : Operation {
        if (what is not { IsDone: false }) return what;
        var env = Of(state);
        env.asked.RemoveAll(static one => one.What.IsDone);
        env.asked.Add((what, env.CallerAt(state) ?? (ICanEnd)env));
        return what;
    }

    readonly List<SceneObject> moved = [];

    /// <summary>The same scripts follow: what these have left where it survives a load would be there twice.</summary>
    public bool BeginsAnew { get; set; }

    internal static void Moves(nint state, SceneObject what) => Of(state).moved.Add(what);

    /// <summary>The last ones first, since two members may share one value.</summary>
    void PutBack() {
        foreach (var one in asked) one.What.Cancel();
        if (BeginsAnew) foreach (var one in moved) if (one.Alive() && one.Scene == Scene.Persistent) one.DestroyNow();
        var all = Replaced();
        originals.Clear();
        foreach (var (owner, what) in all) PutBack(what, owner);
        Asset.EndChanges();
    }

    /// <summary>Where functions of a scene stand that has ended.</summary>
    void PutBackFunctions() {
        foreach (var (owner, what) in Replaced()) if (what.IsLost(owner)) PutBack(what.TakeBack(), owner);
    }

    static void PutBack(Original what, object? owner) { try { what.PutBack(owner); } catch (Exception e) { Log.Exception(e); } }

    List<(object? Owner, Original What)> Replaced() {
        var all = new List<(object? Owner, Original What)>();
        foreach (var (key, first) in originals) {
            if (key is EngineObject thing && !thing.Alive()) continue;
            for (var one = first; one != null; one = one.Next) all.Add((key == this ? null : key, one));
        }
        all.Sort(static (a, b) => b.What.Order - a.What.Order);
        return all;
    }
}
