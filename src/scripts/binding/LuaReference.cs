using Engine;
using static Client.Scripts.Lua;

namespace Client.Scripts;

/// <summary>
/// A table or function of a script, held by the host. Dispose gives it back at once; a forgotten one is given
/// back some time after nobody holds it any more. Any thread may dispose it.
/// </summary>
public abstract class LuaReference : IDisposable {
    bool isReleased;

    internal LuaReference(LuaEnv env, int number, bool isShared = false) {
        Env = env;
        Number = number;
        IsShared = isShared;
    }

    ~LuaReference() {
        if (!isReleased) Env.Queue(this);
    }

    public LuaEnv Env { get; }

    internal int Number { get; }

    /// <summary>Several holders share it, so none of them may give it back.</summary>
    internal bool IsShared { get; }

    public void Dispose() {
        if (isReleased || IsShared) return;
        isReleased = true;
        GC.SuppressFinalize(this);
        if (MainThread.IsCurrent) Env.Release(Number, false);
        else Env.Queue(this);
    }

    internal void Push(nint state) {
        if (isReleased) throw new ObjectDisposedException(GetType().Name);
        lua_rawgeti(state, Registry, Number);
    }
}
