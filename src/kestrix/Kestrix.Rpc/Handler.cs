using Kestrix.Logging;

namespace Kestrix.Rpc;

/// <summary>Hears of a channel's connection events, on the main thread.</summary>
public class Handler {
    public virtual void SetChannel(Channel channel) { }

    public virtual void OnChannelConnected() => Log.Info("OnChannelConnected");

    public virtual void OnChannelDisconnected() => Log.Info("OnChannelDisconnected");
}
