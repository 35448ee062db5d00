using Engine;
using Engine.UI;

namespace Client.Tools;

/// <summary>A row of the profiler: a name and a value. All rows are copies of one template.</summary>
public sealed class GMProfilerItem : UIPrefab {
    static GMProfilerItem? m_instance;

    public static GMProfilerItem Instance => Current(ref m_instance);

    public GMProfilerItem() => m_Address = "gmprofileritem.prefab";

    public override void Init(Action? action) => base.Init(() => {
        BindNode<Label>("m_Label", "TextLabel");
        BindNode<Label>("m_Value", "TextValue");
        action.Tell();
    });

    public void SetData(string key, string value) {
        if (GetNode<Label>("m_Label") is { } label) label.Text = key;
        SetValue(value);
    }

    public void SetValue(string value) { if (GetNode<Label>("m_Value") is { } label && label.Text != value) label.Text = value; }
}
