using Client.Base;
using Engine;
using Engine.Scenes;
using Engine.UI;
using Vexmoor;

namespace Client.Tools;

/// <summary>A board of buttons that scripts fill, with a search. A round button that can be dragged opens and closes it.</summary>
public sealed class GMPanel : UIPrefab {
    const float m_itemSpace = 30, RowHeight = 60;

    static GMPanel? m_instance;

    readonly Dictionary<string, UIPrefab?> m_ButtonList = [];           // none: its template is on the way
    readonly List<SceneObject> m_kShowUI = [], rows = [];
    readonly List<Action<GMPanel>> waiting = [];        // what was asked for before the panel was there
    public float m_panelWidth = 1920;
    SceneObject? m_currentRow;
    float m_currentRowWidth;
    bool m_bOnDrag;
    string search = "";

    public static GMPanel Instance => Current(ref m_instance);

    public GMPanel() => m_Address = "GMPanel.prefab";

    public override void Init(Action? action) => base.Init(() => {
        if (!Instance.IsLive) {
            BindNode<UIRect>("m_ImgBg", "ImgBg");
            BindNode<Button>("m_BtnClose", "BtnClose");
            BindNode<InputField>("m_InputSearch", "ImgBg/InputSearch");
            if (Instantiate(null) is not GMPanel panel) return;
            m_instance = panel;
            foreach (var step in waiting) step.Tell(panel);
            waiting.Clear();
        }
        action.Tell();
    });

    public override UIPrefab? Instantiate(Transform? parent) {
        if (Instantiate<GMPanel>(parent, false) is not { } panel) return null;
        panel.AddListaner();
        return panel;
    }

    void AddListaner() {
        SetOrder(GMManager.GMLayer.Level1);
        GetNode<InputField>("m_InputSearch")?.Changed.Add(ShowButtonBySearch);
        if (GetNode<Button>("m_BtnClose") is not { } toggle) return;
        toggle.Clicked.Add(SwitchAll);
        var pointer = toggle.SceneObject.Get<PointerTrigger>() ?? toggle.SceneObject.Add<PointerTrigger>();
        pointer.On(PointerEventKind.Down).Add(_ => m_bOnDrag = false);         // a drag that ended elsewhere had no click
        pointer.On(PointerEventKind.Drag).Add(e => {
            m_bOnDrag = true;
            if (m_Go?.Transform is UIRect canvas && canvas.FromScreen(e.Position, null) is { } place) toggle.Transform.Position = canvas.ToWorld(new(place, 0));
        });
    }

    /// <summary>The scripts that filled it have ended. Those that begin now get a new board, as nothing would answer on this one.</summary>
    internal static void ForgetScripts() {
        if (m_instance == null) return;
        m_instance.waiting.Clear();
        if (!m_instance.IsLive) return;
        m_instance.m_Go!.Destroy();
        m_instance.DropTemplate();
        m_instance = null;
    }

    // ---- opening ----

    /// <summary>A click that ends a drag doesn't count.</summary>
    public void SwitchAll() {
        if (m_bOnDrag) {
            m_bOnDrag = false;
            return;
        }
        CloseShowUI();
        SwitchPanel();
    }

    public void SwitchPanel() { if (GetNode<UIRect>("m_ImgBg") is { } ground) ground.SceneObject.Active = !ground.SceneObject.Active; }

    public void CloseShowUI() { foreach (var ui in m_kShowUI) if (ui.Alive()) ui.Active = false; }

    /// <summary>What the round button closes, too.</summary>
    public void TryAddUIPrefab(SceneObject ui) {
        if (!Reaches(panel => panel.TryAddUIPrefab(ui))) return;
        if (!m_kShowUI.Contains(ui)) m_kShowUI.Add(ui);
    }

    // ---- buttons ----

    /// <summary>One more button, unless there is one with this name.</summary>
    public void GenerateButton(string name, Action? callBack) {
        if (!Reaches(panel => panel.GenerateButton(name, callBack)) || !m_ButtonList.TryAdd(name, null)) return;
        var template = new CommonButton();
        template.Init(() => {
            var button = IsLive ? template.Instantiate<CommonButton>(null, false) : null;
            template.DropTemplate();
            if (button == null) { m_ButtonList.Remove(name); return; }
            AddItemToPanel(button.m_Go!, button.GetWidth());
            button.SetData(name, callBack);
            Put(name, button);
        });
    }

    /// <summary>One more button with parameters, unless there is one with this name. The action gets their values.</summary>
    public void GenerateSeniorButton(string name, Action<object?[]>? callBack, GMSeniorButton.ItemData[]? datas) {
        if (!Reaches(panel => panel.GenerateSeniorButton(name, callBack, datas)) || !m_ButtonList.TryAdd(name, null)) return;
        var template = new GMSeniorButton();
        template.Init(() => {
            var button = IsLive ? template.Instantiate<GMSeniorButton>(null, false) : null;
            template.DropTemplate();
            if (button == null) { m_ButtonList.Remove(name); return; }
            button.InitItems(callBack, name, datas);
            AddItemToPanel(button.m_Go!, button.GetWidth());
            Put(name, button);
        });
    }

    void Put(string name, UIPrefab button) {
        button.Show(null);
        m_ButtonList[name] = button;
        if (search.Length > 0) ShowButtonBySearch(search);
    }

    /// <summary>Only buttons with this text in their names; all without a text.</summary>
    public void ShowButtonBySearch(string? s) {
        search = string.IsNullOrWhiteSpace(s) ? "" : s;
        foreach (var (name, button) in m_ButtonList)
            if (button?.m_Go is { } shown && shown.Alive()) shown.Active = name.Contains(search, StringComparison.OrdinalIgnoreCase);
        foreach (var row in rows) row.Active = HasActive(row.Transform);
    }

    static bool HasActive(Transform row) {
        for (int i = 0; i < row.ChildCount; i++) if (row.Child(i).SceneObject.Active) return true;
        return false;
    }

    /// <summary>False on the holder of the template: the step goes to the panel, now or as soon as there is one.</summary>
    bool Reaches(Action<GMPanel> step) {
        if (IsLive) return true;
        if (Instance.IsLive) step(Instance); else waiting.Add(step);
        return false;
    }

    // ---- rows ----

    void AddItemToPanel(SceneObject go, float itemWidth) {
        if (!m_currentRow.Alive() || m_currentRowWidth + itemWidth + m_itemSpace > m_panelWidth) {
            CreateNewRow();
            m_currentRowWidth = 0;
        }
        m_currentRowWidth += itemWidth + m_itemSpace;
        go.SetParent(m_currentRow);
    }

    void CreateNewRow() {
        m_currentRow = new SceneObject();
        m_currentRow.SetParent(GetNode<UIRect>("m_ImgBg")?.SceneObject);
        m_currentRow.Add<UIRect>().Size = new(m_panelWidth, RowHeight);
        var line = m_currentRow.Add<LineLayout>();
        (line.Spacing, line.ChildAlign, line.ControlSize, line.Expand) = (m_itemSpace, Align.MiddleLeft, Axes.None, Axes.Height);
        line.Padding = new() { Left = 10 };
        rows.Add(m_currentRow);
    }
}
