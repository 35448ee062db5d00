using Engine.Scenes;

namespace HUDUber;

/// <summary>Describes a node of a panel on an object. The objects below it that have such a script are the nodes in it.</summary>
public abstract class HUDPrefabBaseScript : Component {
    /// <summary>The node, with all below it, entered into the panel. For the panel itself there is none yet.</summary>
    public abstract Graphic Build(Panel? panel);

    private protected void CollectChild(Graphic node, Panel panel) {
        node.m_kChilds.Clear();
        for (int i = 0; i < Transform.ChildCount; i++) {
            var below = Transform.Child(i);
            if (below.SceneObject.Get<HUDPrefabBaseScript>() is not { } script) continue;
            var child = script.Build(panel);
            (child.m_kNodeName, child.m_kParent) = (below.SceneObject.Name, node);
            node.m_kChilds.Add(child);
        }
    }

    private protected Graphic Enter(Graphic node, Panel? panel) {
        if (panel == null) return node;
        panel.m_kNodeList.Add(node);
        CollectChild(node, panel);
        return node;
    }
}
