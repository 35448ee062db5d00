/*
 * Holds one parameter of a GMSeniorButton, in a prefab that has a label, an input field and a
 * drop-down. Init binds the three nodes, then SetData activates the one that fits the type and
 * fills it. Changes by the user are copied into fields, from which the button gathers its values
 * on a click.
 */
using Engine;
using Engine.UI;

namespace Client.Tools;

/// <summary>A parameter of a button: words, a text to write, or a choice.</summary>
public sealed class GMSBItem : UIPrefab {
    public GMSeniorButton.ItemType type;
    public string m_inputText = "";
    public int m_selectedIndex;

    public GMSBItem() => m_Address = "GMSBItem.prefab";

    public override void Init(Action? action) => base.Init(() => {
        BindNode<Label>("m_label", "Label");
        BindNode<InputField>("m_input", "InputField");
        BindNode<DropDown>("m_choice", "Dropdown");
        action.Tell();
    });

    public void SetData(GMSeniorButton.ItemData InData) {
        type = InData.type;
        var (label, input, choice) = (GetNode<Label>("m_label"), GetNode<InputField>("m_input"), GetNode<DropDown>("m_choice"));
        // The selected index and the text are taken from these events, so they keep their starting
        // values, 0 and "", until a widget reports a change.
        choice?.Changed.Add(index => m_selectedIndex = index);
        input?.Changed.Add(text => m_inputText = text);
        string[] data = InData.data ?? [];
        if (type == GMSeniorButton.ItemType.DropDown) {
            if (choice == null) return;
            choice.SceneObject.Active = true;
            choice.SetOptions(data);
        } else if (type == GMSeniorButton.ItemType.InputField) {
            if (input != null) input.SceneObject.Active = true;
        } else if (label != null) {
            label.SceneObject.Active = true;
            // The first string is the caption: "Count" shows as "Count:", and no data at all
            // leaves just the colon.
            label.Text = data.FirstOrDefault("") + ":";
        }
    }

    public string GetInputString() => m_inputText;
    public int GetDropDownSelectedIndex() => m_selectedIndex;
    /// <summary>
    /// An index beyond the options, or a drop-down that isn't bound, gives an empty text.
    /// </summary>
    public string GetDropDownSelectedOption() => GetNode<DropDown>("m_choice")?.Options.ElementAtOrDefault(m_selectedIndex) ?? "";
}
