/*
 * Calls its subscribers synchronously with the given string; whether a load is the first is for
 * the caller to decide.
 */
namespace Client.Content;

/// <summary>Tells whoever records the use of resources.</summary>
public static class AssetRecordProxy {
    /// <summary>
    /// Null until somebody subscribes; as a set, it calls a handler added twice only once.
    /// </summary>
    static HashSet<Action<string>>? _actionsOnAssetFirstLoad;

    public static event Action<string> AssetFirstLoad {
        add => (_actionsOnAssetFirstLoad ??= []).Add(value);
        remove => _actionsOnAssetFirstLoad?.Remove(value);
    }

    public static void OnAssetFirstLoad(string asset) {
        if (_actionsOnAssetFirstLoad == null) return;
        foreach (var action in _actionsOnAssetFirstLoad) action(asset);
    }
}
