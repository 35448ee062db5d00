/*
 * Shows the recent log lines that match the chosen kinds and a search text. Init makes the one
 * panel and keeps it in m_instance; Show starts listening to the log and Hide stops it. New lines
 * and typed text only set flags, which Update turns into a new fill of the list or into an
 * addition at its end. Update has to be called once a frame for this, and it also keeps the view
 * at the newest line.
 */
using Client.UI;
using Engine;
using Engine.Scenes;
using Engine.UI;

namespace Client.Tools;

/// <summary>The log over the running game: by kind, and by a text.</summary>
public sealed class ConsolePanel : UIPrefab {
    static ConsolePanel? m_instance;

    /// <summary>The kinds of lines that are shown.</summary>
    public readonly List<int> m_LogTypes = [];
    /// <summary>
    /// Update handles and clears both, so many log lines within a frame cost one search.
    /// </summary>
    public bool m_bLogChanged, m_bLogAdded;
    /// <summary>
    /// The value of Drops at the last full fill. When it differs, Update fills the list anew,
    /// because SetAddData goes by the number of lines and needs the earlier ones unchanged.
    /// </summary>
    int drops;
    bool isAtEnd;                                       // new lines are followed; whoever goes back to earlier ones stays there

    public static ConsolePanel Instance => Current(ref m_instance);

    public ConsolePanel() => m_Address = "consolepanel.prefab";

    public static bool IsOpen() => m_instance is { IsShown: true };

    public override void Init(Action? action) => base.Init(() => {
        if (!Instance.IsLive) {
            // Has to come before Instantiate, whose setup steps ask for the nodes by these names.
            Bind();
            if (Instantiate(null) is not ConsolePanel panel) return;
            m_instance = panel;
        }
        action.Tell();
    });

    void Bind() {
        BindNode<DynamicScrollList>("m_Scroller", "Scroll View");
        BindNode<Toggle>("m_Toggle", "LayoutToggle/Toggle");
        BindNode<InputField>("m_Input", "InputKey");
        BindNode<Button>("m_CloseButton", "ImgBg/CloseButton");
    }

    public override UIPrefab? Instantiate(Transform? parent) {
        if (Instantiate<ConsolePanel>(parent, false) is not { } panel) return null;
        panel.SetOrder(GMManager.GMLayer.Level1);
        panel.InitToggle();
        panel.InitInput();
        panel.InitButton();
        return panel;
    }

    void InitToggle() {
        if (GetNode<Toggle>("m_Toggle") is not { } template) return;
        foreach (var kind in Enum.GetValues<LogKind>()) {
            int type = (int)kind;
            var toggle = template.SceneObject.Copy(template.Transform.Parent).Get<Toggle>()!;
            if (toggle.SceneObject.GetBelow<Label>(true) is { } label) label.Text = kind == LogKind.Info ? "Log" : kind.ToString();
            // All kinds are shown at the start; the toggles take them out and put them back.
            m_LogTypes.Add(type);
            toggle.Changed.Add(isOn => {
                if (!isOn) m_LogTypes.Remove(type);
                else if (!m_LogTypes.Contains(type)) m_LogTypes.Add(type);
                SetAllData();
            });
            toggle.SceneObject.Active = true;
        }
    }

    void InitInput() => GetNode<InputField>("m_Input")?.Changed.Add(_ => m_bLogChanged = true);

    void InitButton() => GetNode<Button>("m_CloseButton")?.Clicked.Add(() => Switch(null));

    // ---- what is seen ----

    /// <summary>Once a frame while it is open.</summary>
    public void Update() {
        if (drops != GMManager.Instance.Recent.Drops) m_bLogChanged = true;
        // Comes before the addition, which then finds nothing left to append.
        if (m_bLogChanged) SetAllData();
        m_bLogChanged = false;
        if (m_bLogAdded) SetAddData();
        m_bLogAdded = false;
        if (Scroller?.m_ScrollView is not { Content: { } rows, Viewport: { } room } view) return;
        bool isMoving = view.IsDragging || view.IsBarDragging || view.IsWheelScrolling || view.Velocity != default;
        // Whoever was at the end stays there while the content grows, unless the view is being
        // moved. Otherwise the distance to the end decides: with content 1000 high, a view of 400
        // and a position of 0.5 it is 300, so new lines are not followed; at position 0 it is 0.
        isAtEnd = isAtEnd && !isMoving || (rows.Size.Y - room.Size.Y) * view.Position.Y < 1;
        if (isAtEnd && !isMoving) view.Position = default;
    }

    void OnLog(string condition, string stackTrace, LogKind type) => m_bLogAdded = true;

    public override void Show(Transform? parent) {
        // Taken off first, so showing the panel twice does not leave two handlers.
        Log.Written -= OnLog;
        if (!m_Go.Alive()) return;
        Log.Written += OnLog;
        m_Go.Active = true;
        m_Go.Transform.SetParent(parent, false);
        SetAllData();
    }

    public override void Hide() {
        Log.Written -= OnLog;
        base.Hide();
    }

    /// <summary>A bit for each kind that is shown.</summary>
    internal int Mask => m_LogTypes.Aggregate(0, static (mask, type) => mask | 1 << type);

    /// <summary>
    /// Mask has the bit 1 &lt;&lt; type for each kind: types 0 and 2 give 1 | 4 = 5.
    /// </summary>
    List<string> Search() => GMManager.Instance.Recent.Search(Mask, GetNode<InputField>("m_Input")?.Text ?? "");

    DynamicScrollList? Scroller => GetNode<DynamicScrollList>("m_Scroller");

    /// <summary>Other lines, from the last one on.</summary>
    void SetAllData() {
        drops = GMManager.Instance.Recent.Drops;
        Scroller?.SetData(Search());
        isAtEnd = true;
    }

    /// <summary>More lines at the end.</summary>
    void SetAddData() {
        if (Scroller is not { } list) return;
        var lines = Search();
        // With 120 lines in the list and 123 found, the last 3 are appended.
        if (lines.Count > list.DataCount) list.AddData(lines[list.DataCount..]);
    }
}
