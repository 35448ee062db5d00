using Engine;
using Engine.Scenes;
using Engine.UI;
using Vexmoor.UI.Framework;

namespace Client.UI;

/// <summary>A pager whose pages are made by scripts.</summary>
public partial class UIScrollSnap : UIScrollSnapBase, IRenewed {
    /// <summary>Makes or fills a page, and gives it to <see cref="AddChild"/>.</summary>
    public RenderFunc? renderFunc;
    /// <summary>A page is not needed any more.</summary>
    public RecoverFunc? recoverFunc;

    int m_iRenderFinishNum;

    /// <summary>How many pages there are. Each is asked for, also those that exist.</summary>
    public void SetItemNum(int num) {
        if (renderFunc == null || !Find()) return;
        num = Math.Max(0, num);
        int old = m_iWidgetNum;
        GiveBack(num);
        m_iWidgetNum = num;
        m_iRenderFinishNum = Math.Min(old, num);
        for (int i = 0; i < num && m_iWidgetNum == num; i++) {
            if (i >= ChildObjects.Count) ChildObjects.Add(null);
            renderFunc.Each(one => one(i), this);
        }
        if (m_iWidgetNum == old) GoToScreen(StartingScreen);
        else if (num < old) RefreshPages();
    }

    /// <summary>A page that was asked for, counted from 1.</summary>
    public void AddChild(SceneObject? GO, int iIndex) {
        if (Container is not { } content || !GO.Alive() || iIndex < 1 || iIndex > ChildObjects.Count) {
            Log.Error($"[UIScrollSnap] No page {iIndex} of {ChildObjects.Count} can be {GO?.Name ?? "nothing"}", this);
            return;
        }
        if (GO.Transform is not UIRect) GO.Add<UIRect>();
        GO.Transform.SetParent(content, keepWorldPose: false);
        ChildObjects[iIndex - 1] = GO;
    }

    /// <summary>A page is ready. With the last one they are placed.</summary>
    public void Refresh(int iIndex) { if (++m_iRenderFinishNum >= m_iWidgetNum && renderFunc != null) RefreshPages(); }

    /// <summary>Gives a page back.</summary>
    public void RecoverCell(int iIndex) => recoverFunc.Each(one => one(iIndex), this);

    /// <summary>Called with the page when a change begins.</summary>
    public void SetChangeStartEvent(Action<int>? callback) => onChangeStartEvent = callback;

    /// <summary>Called with the new page when it has come to rest.</summary>
    public void SetChangeEndEvent(Action<int>? callback) => onChangeEndEvent = callback;

    /// <summary>Forgets all pages and callbacks of changes; the pages belong to the scripts.</summary>
    public void Clear() {
        onChangeStartEvent = onPageChangedEvent = onChangeEndEvent = null;
        ChildObjects.Clear();
        (m_iWidgetNum, m_iRenderFinishNum) = (0, 0);
    }

    void IRenewed.Renew() {
        Clear();
        BeginAgain();
    }

    void GiveBack(int from) {
        for (int i = from; i < ChildObjects.Count; i++) {
            if (ChildObjects[i] == null) continue;
            ChildObjects[i] = null;
            RecoverCell(i);
        }
    }
}
