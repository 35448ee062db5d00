using Kestrix.Logging;

namespace Kestrix.Common.Micro;

/// <summary>Connects to one of several gates, again whenever it is told to. When that is, is for derived agents to say.</summary>
public abstract class BaseMicroGateAgent<T> : IMicroClientListener where T : MicroInvoker {
    readonly AddressSelector selector;
    string? gateAddress;

    protected BaseMicroGateAgent(AddressSelector selector, Func<IMicroClientListener, T> invokerFactory) {
        this.selector = selector;
        Invoker = invokerFactory(this);
    }

    public T Invoker { get; }

    public bool Connected { get; private set; }

    public bool IsConnecting { get; private set; }

    string ClassName => GetType().Name;

    public void Start() => Reconnect();

    public virtual void Stop() => Disconnect(true);

    public void Reconnect() {
        if (Connected) {
            Log.Warn($"already connected [{ClassName}]!");
        } else if (IsConnecting) {
            Log.Warn($"connecting is in progress [{ClassName}]!");
        } else if (selector.Count == 0) {
            Log.Warn($"no valid ip address for reconnecting [{ClassName}]");
            OnMicroConnectFailed();
        } else {
            gateAddress = selector.GetRandomAddress();
            IsConnecting = true;
            Invoker.Start(gateAddress);
        }
    }

    public virtual void Disconnect(bool noCallback) {
        Connected = IsConnecting = false;
        Invoker.Stop(noCallback);
    }

    public virtual void OnMicroConnected() {
        (Connected, IsConnecting) = (true, false);
        Log.Info($"{ClassName} OnMicroConnected");
    }

    public virtual void OnMicroDisconnected() {
        Connected = IsConnecting = false;
        Log.Info($"{ClassName} OnMicroDisconnected");
    }

    public virtual void OnMicroConnectFailed() {
        Connected = IsConnecting = false;
        Log.Info($"{ClassName} OnMicroConnectFailed");
    }
}
