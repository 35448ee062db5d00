using Engine;
using static Client.Scripts.Lua;

namespace Client.Scripts;

/// <summary>
/// A function of a script. An error in it arrives as a <see cref="LuaException"/>. The typed calls allocate nothing;
/// delegates that the host gets from scripts are bound to them.
/// </summary>
public sealed partial class LuaFunction : LuaReference, ICanEnd {
    bool hasToldOfEnd, isEndless;

    /// <summary>Where it began, when its scripts have ended.</summary>
    internal string? Place;

    /// <summary>None for a function of the game.</summary>
    internal SceneModules? Scene { get; }

    /// <summary>Its scripts have ended, or it ran on and on: it would do so in each frame.</summary>
    public bool HasEnded => Env.IsClosed || isEndless || Scene is { HasEnded: true };
    ICanEnd ICanEnd.Whole => Scene ?? (ICanEnd)Env;

    internal LuaFunction(LuaEnv env, int number, SceneModules? scene, bool isShared = false) : base(env, number, isShared) => Scene = scene;

    internal static LuaFunction From(nint state, int index) {
        var (env, scene) = (LuaEnv.Of(state), LuaEnv.Of(state).SceneOf(state, index));
        lua_pushvalue(state, index);
        return new(env, luaL_ref(state, Registry), scene);
    }

    /// <summary>Calls it with any values; all its results.</summary>
    public object?[] Call(params object?[] arguments) {
        int top = Begin(arguments.Length);
        if (top < 0) return [];
        nint state = Env.State;
        try {
            foreach (var value in arguments) Scripts.Push.Any(state, value);
            Check(lua_pcallk(state, arguments.Length, KeepAll, top + 1, 0, 0));
            return LuaEnv.TakeResults(state, top + 1);
        } finally { End(state, top); }
    }

    /// <summary>Calls it, lets the reader look at its first result on the stack, and gives nothing back.</summary>
    internal void Call<T>(T argument, Action readTop) {
        int top = Begin(1);
        if (top < 0) return;
        nint state = Env.State;
        try {
            Scripts.Push.Value(state, argument);
            Check(lua_pcallk(state, 1, 1, top + 1, 0, 0));
            readTop();
        } finally { End(state, top); }
    }

    // ---- without a result

    public void Run() => Pass(new Values());
    public void Run<T1>(T1 a) => Pass(new Values().And(a));
    public void Run<T1, T2>(T1 a, T2 b) => Pass(new Values().And(a).And(b));
    public void Run<T1, T2, T3>(T1 a, T2 b, T3 c) => Pass(new Values().And(a).And(b).And(c));
    public void Run<T1, T2, T3, T4>(T1 a, T2 b, T3 c, T4 d) => Pass(new Values().And(a).And(b).And(c).And(d));
    public void Run<T1, T2, T3, T4, T5>(T1 a, T2 b, T3 c, T4 d, T5 e) => Pass(new Values().And(a).And(b).And(c).And(d).And(e));
    public void Run<T1, T2, T3, T4, T5, T6>(T1 a, T2 b, T3 c, T4 d, T5 e, T6 f) => Pass(new Values().And(a).And(b).And(c).And(d).And(e).And(f));

    void Pass<TValues>(in TValues values) where TValues : struct, IValues {
        int top = Begin();
        if (top < 0) return;
        nint state = Env.State;
        try {
            values.Push(state);
            Check(lua_pcallk(state, TValues.Count, 0, top + 1, 0, 0));
        } finally { End(state, top); }
    }

    // ---- with a result: the default one when it gives none, or when the state is closed

    public TResult? Ask<TResult>() => Pass(new Values(), default(TResult));
    public TResult? Ask<T1, TResult>(T1 a) => Pass(new Values().And(a), default(TResult));
    public TResult? Ask<T1, T2, TResult>(T1 a, T2 b) => Pass(new Values().And(a).And(b), default(TResult));
    public TResult? Ask<T1, T2, T3, TResult>(T1 a, T2 b, T3 c) => Pass(new Values().And(a).And(b).And(c), default(TResult));
    public TResult? Ask<T1, T2, T3, T4, TResult>(T1 a, T2 b, T3 c, T4 d) => Pass(new Values().And(a).And(b).And(c).And(d), default(TResult));
    public TResult? Ask<T1, T2, T3, T4, T5, TResult>(T1 a, T2 b, T3 c, T4 d, T5 e) => Pass(new Values().And(a).And(b).And(c).And(d).And(e), default(TResult));
    public TResult? Ask<T1, T2, T3, T4, T5, T6, TResult>(T1 a, T2 b, T3 c, T4 d, T5 e, T6 f) =>
        Pass(new Values().And(a).And(b).And(c).And(d).And(e).And(f), default(TResult));

    TResult? Pass<TValues, TResult>(in TValues values, TResult? none) where TValues : struct, IValues {
        int top = Begin();
        if (top < 0) return none;
        nint state = Env.State;
        try {
            values.Push(state);
            Check(lua_pcallk(state, TValues.Count, 1, top + 1, 0, 0));
            return lua_type(state, top + 2) == Nil ? none : Answer<TResult>(state, top + 2);
        } finally { End(state, top); }
    }

    // Apart: what catches is slow where it stands in each call.
    TResult? Answer<TResult>(nint state, int index) {
        try { return Read.Value<TResult>(state, index); } catch (LuaArgumentException e) {
            throw new LuaException($"{(Env.State != 0 ? Env.PlaceOf(this) : "a function")}: in what it returns: {e.Message}");
        }
    }

    /// <summary>Puts the error handler and the function on the stack; -1 when the state is closed.</summary>
    int Begin(int arguments = 4) {
        if (isEndless) return -1;
        int top = 0;
        if (Scene is { HasEnded: true } || !Env.Enter(out top)) {
            if (!hasToldOfEnd) LuaEnv.TellOfEnd(Place == null ? "function" : $"function ({Place})");
            hasToldOfEnd = true;                        // timers and events may go on calling for ever
            return -1;
        }
        nint state = Env.State;
        if ((arguments > 4 || top > 8) && lua_checkstack(state, arguments + 8) == 0) {
            End(state, top);
            throw new LuaException($"stack overflow: there is no room for {arguments} arguments");
        }
        lua_rawgeti(state, Registry, Slot.Explain);
        Push(state);
        return top;
    }

    void End(nint state, int top) => Env.Leave(state, top);

    void Check(int status) {
        if (status != 0) Fail(status);
    }

    void Fail(int status) {
        try { Env.Check(status); }
        catch (LuaException e) {
            isEndless = e.IsEndless;
            if (status == LuaEnv.WhileExplaining && Env.State != 0) throw new LuaException($"{Env.PlaceOf(this)}: {e.Message}");
            throw;
        }
    }
}
