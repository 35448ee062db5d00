/*
 * Offers seven rows of a name and a text, each with its own send button. Init binds the nodes and
 * makes the one panel, and AddListener connects its rows and fills them from Settings. Send reads
 * a row, stores it and passes it to OnSend, which Show sets.
 */
using Engine;
using Engine.Scenes;
using Engine.UI;

namespace Client.Tools;

/// <summary>Seven messages, each a name and a text, that are sent with a click and are there again the next day.</summary>
public sealed class GMSendMessagePanel : UIPrefab {
    const int itemCount = 7;
    /// <summary>
    /// The row number is appended, so the name in row 3 is stored under "GMSendMessage_Key3".
    /// </summary>
    const string KeySetting = "GMSendMessage_Key", ValueSetting = "GMSendMessage_Value", Rows = "Bg/Scroll View/Viewport/Content/Item";

    static GMSendMessagePanel? m_instance;

    public Action<string, string>? OnSend;
    /// <summary>
    /// Rows count from 1 and these arrays from 0: row 3 is at index 2.
    /// </summary>
    public readonly string[] keys = [.. Enumerable.Repeat("", itemCount)], values = [.. Enumerable.Repeat("", itemCount)];

    public static GMSendMessagePanel Instance => Current(ref m_instance);

    public GMSendMessagePanel() => m_Address = "GMSendMessagePanel.prefab";

    public override void Init(Action? action) => base.Init(() => {
        if (!Instance.IsLive) {
            BindNodes();
            if (Instantiate(null) is not GMSendMessagePanel panel) return;
            m_instance = panel;
        }
        action.Tell();
    });

    void BindNodes() {
        BindNode<Button>("m_BtnClose", "Bg/BtnClose");
        // The prefab has to have Item1 to Item7 with these four children.
        for (int i = 1; i <= itemCount; i++) {
            BindNode<Label>($"m_Text{i}", $"{Rows}{i}/TextAttr");
            BindNode<InputField>($"m_Key{i}", $"{Rows}{i}/KeyAttr");
            BindNode<InputField>($"m_Value{i}", $"{Rows}{i}/ValueAttr");
            BindNode<Button>($"m_Send{i}", $"{Rows}{i}/BtnSend");
        }
    }

    public override UIPrefab? Instantiate(Transform? parent) {
        if (Instantiate<GMSendMessagePanel>(parent, false) is not { } panel) return null;
        panel.SetOrder(GMManager.GMLayer.Level2);
        panel.AddListener();
        return panel;
    }

    void AddListener() {
        GetNode<Button>("m_BtnClose")?.Clicked.Add(Hide);
        for (int i = 1; i <= itemCount; i++) {
            // The handlers need their own copy: they run after the loop, when i is 8 for all of
            // them.
            int row = i;
            if (GetNode<Label>($"m_Text{i}") is { } label) label.Text = $"Message {i}";
            GetNode<InputField>($"m_Key{i}")?.Changed.Add(text => keys[row - 1] = text);
            GetNode<InputField>($"m_Value{i}")?.Changed.Add(text => values[row - 1] = text);
            GetNode<Button>($"m_Send{i}")?.Clicked.Add(() => Send(row));
        }
        LoadData();
    }

    void Send(int row) {
        // Reads the fields again instead of relying on the arrays, because LoadData writes to the
        // fields alone. A missing field counts as an empty text.
        string key = keys[row - 1] = GetNode<InputField>($"m_Key{row}")?.Text ?? "", value = values[row - 1] = GetNode<InputField>($"m_Value{row}")?.Text ?? "";
        // Texts are stored when they are sent; what was typed but not sent is not kept in
        // Settings.
        Settings.SetText(KeySetting + row, key);
        Settings.SetText(ValueSetting + row, value);
        OnSend.Tell(key, value);
    }

    void LoadData() {
        for (int i = 1; i <= itemCount; i++) {
            // Without a stored text the field keeps what the prefab has in it.
            if (Settings.Has(KeySetting + i)) GetNode<InputField>($"m_Key{i}")?.SetQuietly(Settings.GetText(KeySetting + i));
            if (Settings.Has(ValueSetting + i)) GetNode<InputField>($"m_Value{i}")?.SetQuietly(Settings.GetText(ValueSetting + i));
        }
    }

    public void Show(Transform? parent, Action<string, string>? call) {
        if (!IsLive) return;
        Show(parent);
        // Replaces the receiver of the earlier Show. The panel stays open after sending, so this
        // one may be told many times.
        OnSend = call;
    }
}
