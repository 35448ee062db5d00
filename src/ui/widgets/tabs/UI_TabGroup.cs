using Engine.Scenes;

namespace Client.UI;

/// <summary>Of all tabs below it, one is chosen.</summary>
public sealed class UI_TabGroup : Component {
    /// <summary>Chooses the tab with this number. Those that can't be chosen stay as they are.</summary>
    public void SetTabSelect(ulong ullSelectedTabIdentifyID) {
        foreach (var tab in SceneObject.GetAllBelow<UI_Tab>())
            if (tab.m_TabState != UI_Tab.TabState.TS_INVALID) tab.SetTabSelect(tab.m_ullIdentifyID == ullSelectedTabIdentifyID);
    }

    /// <summary>None is chosen, and all can be.</summary>
    public void ResetTab() { foreach (var tab in SceneObject.GetAllBelow<UI_Tab>()) tab.SetTabSelect(false); }
}
