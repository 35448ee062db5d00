using Engine;
using Engine.Scenes;
using Engine.UI;
using Vexmoor.Base;

namespace Client.UI;

/// <summary>The panels that nobody sees through, and the elements that are hidden while they lie behind one.</summary>
public sealed class MUIBlockMgr : SingletonBehaviour<MUIBlockMgr> {
    readonly Dictionary<Transform, UIBlock> m_kUIBlock = [];
    readonly List<Transform> uiCheckTransforms = [];

    /// <summary>There is at least one.</summary>
    public bool RectOn => m_kUIBlock.Count > 0;
    /// <summary>Panels may hide something.</summary>
    public bool canUpdate { get; set; } = true;
    public IReadOnlyDictionary<Transform, UIBlock> kUIBlockCompents => m_kUIBlock;
    public IReadOnlyList<Transform> BlockCheckTransforms => uiCheckTransforms;

    /// <summary>Something may be hidden now, whichever scene has hidden it.</summary>
    internal bool Hides { get; set; }

    /// <summary>The panels, for a loop in every frame.</summary>
    internal Dictionary<Transform, UIBlock>.ValueCollection Blocks => m_kUIBlock.Values;

    /// <summary>Adds a panel, which says by its <see cref="UIBlock"/> what of it counts. Twice is an error.</summary>
    public void AddUINames(Transform kTrans) {
        // It may be closed now.
        if ((kTrans.SceneObject.Get<UIBlock>() ?? kTrans.SceneObject.GetBelow<UIBlock>()) is { } block) m_kUIBlock.Add(kTrans, block);
    }
    public void RemoveUINames(Transform kTrans) => m_kUIBlock.Remove(kTrans);
    public void ClearUINames() => m_kUIBlock.Clear();

    /// <summary>Hides it whenever it lies wholly behind a panel.</summary>
    public void AddBlockCheckTransform(Transform kTrans) => uiCheckTransforms.Add(kTrans);

    /// <summary>It is seen again.</summary>
    public void RemoveBlockCheckTransform(Transform kTrans) {
        if (uiCheckTransforms.Remove(kTrans) && kTrans.Alive() && kTrans.SceneObject.Get<UIGroup>() is { } group) group.Alpha = 1;
    }
}
