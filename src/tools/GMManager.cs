using Vexmoor.Base;

namespace Client.Tools;

/// <summary>The panels of game masters hang on it. None of them is built yet.</summary>
public sealed class GMManager : SingletonBehaviour<GMManager> {
    public bool m_bEnabled = true;

    public void Init(bool bEnabled) => m_bEnabled = bEnabled;
}
