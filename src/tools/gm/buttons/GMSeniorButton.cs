/*
 * Puts a row of parameter items before a button and hands their values to an action when it is
 * clicked. InitItems loads the item template, creates the items, sizes the row and moves the
 * button to its end, then calls SetData to fill the items and connect the click. If the items
 * exist already, it goes straight to SetData. The width is known before the template arrives,
 * because GMPanel asks for it right after InitItems to place the button in a row.
 */
using Engine;
using Engine.UI;

namespace Client.Tools;

/// <summary>A button of the board with parameters before it. Its action gets their values.</summary>
public sealed class GMSeniorButton : UIPrefab {
    const int m_itemWidth = 180, m_itemHeight = 60, m_itemSpace = 5;

    /// <summary>
    /// None and Label share the value 0, so an ItemData made without a type is a label.
    /// </summary>
    public enum ItemType { None = 0, Label = 0, InputField = 1, DropDown = 2 }

    /// <summary>A parameter: words, a text to write, or a choice with its options.</summary>
    public sealed class ItemData {
        public ItemType type;
        public string[]? data;

        public ItemData() { }
        public ItemData(ItemType InType) => type = InType;
        public ItemData(ItemType InType, string[]? strs) => (type, data) = (InType, strs);
    }

    public readonly List<GMSBItem> m_items = [];
    public int m_paramLength, m_itemsNum;
    Action? click;

    public GMSeniorButton() => m_Address = "GMSeniorButton.prefab";

    public override void Init(Action? action) => base.Init(() => {
        BindNode<Button>("m_Button", "Button");
        BindNode<Label>("m_BtnText", "Button/Text");
        action.Tell();
    });

    /// <summary>The parameters come as soon as their template is there.</summary>
    public void InitItems(Action<object?[]>? callBack, string BtnName = "OK", ItemData[]? datas = null) {
        datas ??= [];
        if (m_items.Count > 0) {
            SetData(callBack, BtnName, datas);
            return;
        }
        // The button takes a slot of its own beside the parameters. This is set ahead of the load,
        // as GetWidth depends on it.
        m_itemsNum = datas.Length + 1;
        var template = new GMSBItem();
        template.Init(() => {
            var parent = (m_Go ?? m_Asset)?.Transform;
            if (parent == null || !parent.Alive()) return;
            // Counting from the items already there keeps a second callback from doubling them, if
            // InitItems ran twice before the template came.
            for (int i = m_items.Count; i < datas.Length; i++) if (template.Instantiate<GMSBItem>(parent, true) is { } item) m_items.Add(item);
            template.DropTemplate();
            if (parent is UIRect rect) rect.Size = new(GetWidth(), m_itemHeight);
            // The new items were added as children after the button, so it has to move to the last
            // place.
            if (GetNode<Button>("m_Button") is { } button) button.Transform.SiblingIndex = parent.ChildCount - 1;
            SetData(callBack, BtnName, datas);
        });
    }

    /// <summary>
    /// Two parameters make three slots: 3 * 180 + 2 * 5 = 550.
    /// </summary>
    public override float GetWidth() => m_itemsNum * m_itemWidth + (m_itemsNum - 1) * m_itemSpace;

    public void SetData(Action<object?[]>? callBack, string BtnName, ItemData[] datas) {
        for (int i = 0; i < datas.Length && i < m_items.Count; i++) m_items[i].SetData(datas[i]);
        m_paramLength = datas.Count(static data => data.type is ItemType.InputField or ItemType.DropDown);
        if (GetNode<Label>("m_BtnText") is { } label) label.Text = BtnName;
        if (GetNode<Button>("m_Button") is not { } button) return;
        // The former handler goes first; otherwise one click would run both the old action and the
        // new one.
        if (click != null) button.Clicked.Remove(click);
        // The values are gathered at the click, not here. A label, a field with "abc" and a
        // drop-down at 2 give "abc" and 2, as labels are left out.
        button.Clicked.Add(click = () => callBack.Tell(Values()));
    }

    /// <summary>What is written and chosen, from the left to the right.</summary>
    internal object?[] Values() => [.. m_items.Where(static item => item.type is ItemType.InputField or ItemType.DropDown)
        .Select(static item => item.type == ItemType.InputField ? (object)item.m_inputText : item.m_selectedIndex)];
}
