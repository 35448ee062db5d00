using Engine;
using Engine.UI;

namespace Client.UI;

/// <summary>The order of all windows that are shown: each has a place of its own, and a press brings one to the front.</summary>
public sealed class UIWindowManager {
    const int iBaseLayer = 10000;

    static UIWindowManager? _instance;
    readonly List<UIWindow> m_kWindows = [];
    UIWindow? visitor;                                  // raised last of those that aren't in the list

    /// <summary>The only one.</summary>
    public static UIWindowManager Instance => _instance ??= new();

    /// <summary>The place of the foremost window.</summary>
    public int iTopLayer => iBaseLayer + m_kWindows.Count;

    /// <summary>A window has come to the front.</summary>
    public Action? OnWindowLayerChanged;

    /// <summary>Shows a window in front of all others. One that is shown already comes to the front.</summary>
    public void RegisterWindow(UIWindow? kUIWindow) {
        if (!kUIWindow.Alive()) return;
        for (int i = m_kWindows.Count - 1; i >= 0; i--) if (!m_kWindows[i].Alive()) UnregisterWindow(m_kWindows[i]);
        if (m_kWindows.Contains(kUIWindow)) { SetTopLayer(kUIWindow); return; }
        kUIWindow.FindCanvas();
        m_kWindows.Add(kUIWindow);
        kUIWindow.iLayer = iTopLayer;
        Pointer.Progress += kUIWindow.OnPointerProgress;
    }

    /// <summary>Takes a window out. One that isn't shown changes nothing.</summary>
    public void UnregisterWindow(UIWindow? kUIWindow) {
        if (kUIWindow == null || !m_kWindows.Remove(kUIWindow)) return;
        Pointer.Progress -= kUIWindow.OnPointerProgress;
        Lower(kUIWindow.iLayer);
    }

    /// <summary>Brings a window to the front, the one it is bound to right behind it, and the one that is bound to it before it.</summary>
    public void SetTopLayer(UIWindow? kUIWindow) {
        if (kUIWindow == null) return;
        if (kUIWindow.kParentName != "") SetTopLayerSelf(Find(kUIWindow.kParentName));
        SetTopLayerSelf(kUIWindow);
        if (kUIWindow.kChildName != "") SetTopLayerSelf(Find(kUIWindow.kChildName));
    }

    /// <summary>Brings one window to the front, also one that was shown by other means.</summary>
    public void SetTopLayerSelf(UIWindow? kUIWindow) {
        if (!kUIWindow.Alive()) return;
        kUIWindow.FindCanvas();
        if (m_kWindows.Contains(kUIWindow)) {
            int before = kUIWindow.iLayer, top = Math.Max(iTopLayer, Lower(before));
            if (visitor.Alive() && !m_kWindows.Contains(visitor) && visitor.iLayer > before && visitor.iLayer <= top) visitor.iLayer--;
            kUIWindow.iLayer = top;
        } else {
            if (kUIWindow == visitor) Lower(kUIWindow.iLayer);          // it has a place among them
            else if (GetTopWindow()?.iLayer >= iTopLayer) Lower(0);     // they make room once: else they would sink below the panels
            (visitor, kUIWindow.iLayer) = (kUIWindow, iTopLayer);
        }
        OnWindowLayerChanged.Tell();
    }

    /// <summary>The foremost window; none when none is shown.</summary>
    public UIWindow? GetTopWindow() {
        UIWindow? top = null;
        foreach (var window in m_kWindows) if (window.iLayer > (top?.iLayer ?? 0)) top = window;
        return top;
    }

    /// <summary>Numbers all places anew, in the order that they have.</summary>
    public void SortAllWindow() {
        m_kWindows.Sort(static (a, b) => a.iLayer.CompareTo(b.iLayer));
        for (int i = 0; i < m_kWindows.Count; i++) m_kWindows[i].iLayer = iBaseLayer + 1 + i;
    }

    UIWindow? Find(string name) => m_kWindows.Find(w => w.m_kUIName == name);

    // All before a place move one back. Gives the place that the foremost of them had.
    int Lower(int before) {
        int most = before;
        foreach (var window in m_kWindows) {
            int layer = window.iLayer;
            if (layer <= before) continue;
            most = Math.Max(most, layer);
            window.iLayer = layer - 1;
        }
        return most;
    }
}
