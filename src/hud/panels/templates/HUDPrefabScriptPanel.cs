/*
 * Builds the whole tree anew with the panel as its own node 0, then calls TellChain once all nodes
 * are in.
 */
using Engine;

namespace HUDUber;

/// <summary>The template of a panel.</summary>
public sealed partial class HUDPrefabScriptPanel : HUDPrefabBaseScript {
    [Stored] public Panel m_kPanel { get; private set; } = new();

    public override Graphic Build(Panel? panel) {
        m_kPanel.m_kNodeList.Clear();
        m_kPanel.m_kNodeName = SceneObject.Name;
        Enter(m_kPanel, m_kPanel);
        m_kPanel.TellChain();
        return m_kPanel;
    }
}
