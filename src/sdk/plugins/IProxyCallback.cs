namespace Zk.UI;

/// <summary>Takes what a plug-in tells the platform's services.</summary>
public interface IProxyCallback {
    void OnProxyCallback(string data);
}
