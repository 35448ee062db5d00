using Client.Content;

namespace Vexmoor.ZkAsset;

/// <summary>The server of a file of the older layer. When one fails, the same file is asked for on the next of the list.</summary>
sealed class OlderServer : IFileServer {
    static readonly Lock moving = new();                // downloads fail side by side, and the list is theirs together

    readonly string path;
    readonly bool isOnList;                             // else it is an address of its own, which has no other

    public OlderServer(string url) {
        string root = Root;
        isOnList = url.StartsWith(root, StringComparison.Ordinal);
        path = isOnList ? url[root.Length..] : url;
    }

    static string Root { get { lock (moving) return CdnNetManager.Instance.GetReachableCdnUrl(); } }

    public string GetDownLoadUrl() => isOnList ? Root + path : path;

    public void Leave(string url) { lock (moving) if (isOnList && url == GetDownLoadUrl()) CdnNetManager.Instance.OnNetUnReachable(); }
}
