using Client.Base;

namespace Client.Stage;

// Effects by name. There are none yet.
public static partial class RD_Utils {
    public static long AllocGfx(string? name, Action<RD_Gfx?, long>? callback, int level) {
        callback?.Invoke(null, 0);
        return StandIn.Answer("Effects by name", 0L);
    }

    public static void DeallocGfxHandle(long handle) { }

    public static bool CheckIsGfxResName(string name) => false;
}
