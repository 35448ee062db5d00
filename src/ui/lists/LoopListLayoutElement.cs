using Engine;
using Engine.Scenes;
using Engine.UI;

namespace Client.UI;

/// <summary>Beside a <see cref="LoopList"/> that others resize: its children follow at once.</summary>
public partial class LoopListLayoutElement : Component, ISizeReceiver {
    /// <summary>The list on its own object.</summary>
    public LoopList? m_loopList;

    /// <inheritdoc/>
    protected override void OnCreated() => m_loopList = SceneObject.Get<LoopList>();

    /// <inheritdoc/>
    public void OnSizeChanged() {
        if (!m_loopList.Alive()) return;
        m_loopList.SetLayoutDirty();
        m_loopList.RefreshPrefabSize();
    }
}
