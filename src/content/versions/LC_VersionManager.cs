using Engine;
using Vexmoor.Base;

namespace Client.Content;

/// <summary>The launcher's question whether everything is up to date. The update feed answers it elsewhere, so here the answer is yes.</summary>
public sealed class LC_VersionManager : SingletonBehaviour<LC_VersionManager> {
    /// <summary>Calls back with whether program or content must be updated, and where from.</summary>
    public void StartCheckVersion(Action<bool, bool, string?>? callback) => callback.Tell(false, false, null);

    public void SetShowVersion() { }
    public void OnPcStartError() { }
    public void OnEnterGameScene() { }
}
