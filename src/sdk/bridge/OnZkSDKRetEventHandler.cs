namespace Zk;

/// <summary>Hears of results of the platform's services.</summary>
public delegate void OnZkSDKRetEventHandler<T>(T result);
