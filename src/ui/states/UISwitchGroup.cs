using Engine;
using Engine.Scenes;

namespace Client.UI;

/// <summary>Shows one of several objects.</summary>
public partial class UISwitchGroup : Component, IRenewed {
    /// <summary>What each object is, so that authors know.</summary>
    [Stored] public List<string> NameList = [];
    /// <summary>The objects to choose from.</summary>
    [Stored] public List<SceneObject?> ObjectList = [];

    int _currentIndex = int.MinValue;

    /// <summary>Shows the object with this number and hides the others.</summary>
    public void SwitchByIndex(int index) {
        _currentIndex = index;
        for (int i = 0; i < ObjectList.Count && _currentIndex == index; i++)            // what was shown may ask for another one
            if (ObjectList[i] is { } item && item.Alive()) item.Active = i == index;
    }

    /// <summary>The number that was asked for last.</summary>
    public int GetCurrentIndex() => _currentIndex;

    void IRenewed.Renew() => _currentIndex = int.MinValue;
}
