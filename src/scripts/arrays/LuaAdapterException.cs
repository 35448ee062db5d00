namespace Client.Scripts;

/// <summary>An index outside a shared array, or an element that is no number.</summary>
public sealed class LuaAdapterException(string message) : Exception(message) {
    public static void ThrowIfNeeded(bool isNotPinned, int index, uint capacity) {
        if (!isNotPinned) throw new LuaAdapterException($"index error {index} {capacity}");
    }
}
