using System.Runtime.CompilerServices;
using System.Runtime.InteropServices;
using System.Text;
using Client.Scripts;
using Engine;
using static Client.Scripts.Lua;

namespace Client.Scripts;

/// <summary>
/// Watches what a state allocates, by standing in for its allocator. Lua says of each new block whether it is a table
/// or a text. While nobody watches, the library's own allocator works alone.
/// </summary>
static unsafe class LuaAllocations {
    const int contentOfText = 24;                       // where the characters of a text begin in its block

    static readonly HashSet<nint> texts = [];
    static delegate* unmanaged[Cdecl]<nint, nint, nuint, nuint, nint> own;
    static nint ownData, watched;
    static bool isReporting;

    /// <summary>Name, source and line of the script that made a table or a text.</summary>
    public static Action<string, string, int>? NewTable, NewText;

    /// <summary>A text that was freed.</summary>
    public static Action<string>? FreedText;

    /// <summary>Watches a state as long as there is anybody to tell.</summary>
    public static void Update(LuaEnv env) {
        bool isWanted = NewTable != null || NewText != null || FreedText != null;
        if (!isWanted || watched != 0 && watched != env.State) Stop();
        if (!isWanted || env.IsClosed) return;
        if (NewTable != null && lua_gethook(env.State) == 0) lua_sethook(env.State, keepPlace, ByCount, int.MaxValue);
        if (watched != 0) return;
        nint data;
        own = lua_getallocf(env.State, &data);
        ownData = data;
        watched = env.State;
        env.Closing += Stop;
        lua_setallocf(env.State, &Allocate, 0);
    }

    // Only with a hook does Lua note at each step where it is; a new table would else count for the last call before it.
    const int ByCount = 8;
    static readonly delegate* unmanaged[Cdecl]<nint, nint, void> keepPlace = &Nothing;

    [UnmanagedCallersOnly(CallConvs = [typeof(CallConvCdecl)])]
    static void Nothing(nint state, nint place) { }

    /// <summary>The only hook of this thread is the one that does nothing.</summary>
    public static bool KeepsPlace(nint thread) => lua_gethook(thread) == (nint)keepPlace;

    public static void Stop() {
        if (watched == 0) return;
        LuaEnv.Of(watched).Closing -= Stop;
        lua_setallocf(watched, own, ownData);
        if (KeepsPlace(watched)) lua_sethook(watched, null, 0, 0);
        watched = 0;
        texts.Clear();
    }

    [UnmanagedCallersOnly(CallConvs = [typeof(CallConvCdecl)])]
    static nint Allocate(nint data, nint block, nuint old, nuint size) {
        if (block != 0 && size == 0 && texts.Remove(block) && FreedText != null) Tell(block, old);
        nint made = own(ownData, block, old, size);
        if (block != 0 || made == 0) return made;
        if (old == Lua.String) texts.Add(made);
        var listener = old == Table ? NewTable : old == Lua.String ? NewText : null;
        if (listener != null) Tell(listener);
        return made;
    }

    static void Tell(nint block, nuint size) {
        int length = (int)size - contentOfText - 1;
        Guarded(() => FreedText!.Tell(Encoding.UTF8.GetString((byte*)block + contentOfText, length)));
    }

    static void Tell(Action<string, string, int> listener) {
        Site site;
        int level = 0;
        do if (lua_getstack(watched, level++, &site) == 0) return;
        while (Describe(&site) < 0);                    // functions of the library have no line: whoever called them counts
        string name = site.Name ?? "", source = site.File;
        int line = site.Line;
        Guarded(() => listener(name, source, line));
    }

    static int Describe(Site* site) {
        fixed (byte* what = "nSl\0"u8) lua_getinfo(watched, what, site);
        return site->Line;
    }

    /// <summary>Nothing may be thrown into the library, and a report must not count itself.</summary>
    static void Guarded(Action tell) {
        if (isReporting) return;
        isReporting = true;
        try { tell(); }
        catch (Exception e) { Engine.Log.Exception(e); }
        finally { isReporting = false; }
    }
}
