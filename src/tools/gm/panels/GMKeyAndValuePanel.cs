/*
 * Asks for texts by name and hands them to a callback. Init makes the one panel, Show sets the
 * callback and adds a row for each new name, and each input writes its text into datas. The OK
 * button hides the panel and passes on datas, which keeps its names from one question to the next.
 */
using Engine;
using Engine.Scenes;
using Engine.UI;

namespace Client.Tools;

/// <summary>Asks for a text for each of some names.</summary>
public sealed class GMKeyAndValuePanel : UIPrefab {
    static GMKeyAndValuePanel? m_instance;

    /// <summary>Gets all names with their texts, also those of earlier times.</summary>
    public Action<Dictionary<string, string>>? OnOK;
    public readonly Dictionary<string, string> datas = [];

    public static GMKeyAndValuePanel Instance => Current(ref m_instance);

    public GMKeyAndValuePanel() => m_Address = "GMKeyAndValuePanel.prefab";

    public override void Init(Action? action) => base.Init(() => {
        if (!Instance.IsLive) {
            BindNodes();
            if (Instantiate(null) is not GMKeyAndValuePanel panel) return;
            m_instance = panel;
        }
        action.Tell();
    });

    void BindNodes() {
        BindNode<Button>("m_BtnClose", "Bg/BtnClose");
        BindNode<Button>("m_BtnOk", "Bg/BtnOk");
        BindNode<UIRect>("m_Content", "Bg/Scroll View/Viewport/Content");
        BindNode<UIRect>("m_Item", "Bg/Scroll View/Viewport/Content/Item");
    }

    public override UIPrefab? Instantiate(Transform? parent) {
        if (Instantiate<GMKeyAndValuePanel>(parent, false) is not { } panel) return null;
        panel.SetOrder(GMManager.GMLayer.Level2);
        panel.AddListaner();
        return panel;
    }

    void AddListaner() {
        GetNode<Button>("m_BtnClose")?.Clicked.Add(Hide);
        GetNode<Button>("m_BtnOk")?.Clicked.Add(() => {
            // Hiding after the callback would close the panel again if the callback had just shown
            // it.
            Hide();
            OnOK.Tell(datas);                           // which may ask the next question
        });
    }

    public void Show(Transform? parent, Action<Dictionary<string, string>>? call, params string[] args) {
        // Without a live panel nothing is shown and the callback is not told, so Init has to be
        // done first.
        if (!IsLive) return;
        Show(parent);
        // Replaces the callback of the question before; the last caller gets the answer.
        OnOK = call;
        foreach (string key in args) AddKey(key);
    }

    /// <summary>One more name, unless it is there.</summary>
    public void AddKey(string key) {
        // A known name keeps its row and its text, so asking again starts with what was typed
        // before.
        if (!datas.TryAdd(key, "") || GetNode<UIRect>("m_Item") is not { } item) return;
        var row = item.SceneObject.Copy(GetNode<UIRect>("m_Content"));
        if (row.GetBelow<Label>(true) is { } label) label.Text = key;
        row.GetBelow<InputField>(true)?.Changed.Add(text => SetData(key, text));
        row.Active = true;
    }

    public void SetData(string key, string value) { if (datas.ContainsKey(key)) datas[key] = value; }

    /// <summary>
    /// Gives out the dictionary itself, so changes made to it reach the panel too.
    /// </summary>
    public Dictionary<string, string> GetData() => datas;
}
