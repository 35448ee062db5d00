using Engine;

namespace Client.Content;

/// <summary>Holds the callback of one request for an asset.</summary>
public sealed class CallFunction {
    Action<AssetElement?>? _callback;

    public static CallFunction Create() => new();

    public void InitCallFunction(Action<AssetElement?> callback) => _callback = callback;

    public void Call(AssetElement? element) => _callback.Tell(element);

    public void Release() => _callback = null;
}
