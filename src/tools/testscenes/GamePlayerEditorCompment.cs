/*
 * Turns a click into a USE_SKILL_REQ message for the scripts, built from the number typed in the
 * field.
 */
using System.Globalization;
using Client.Scripts;
using Engine;
using Engine.Scenes;
using Engine.UI;

namespace Client.Tools;

/// <summary>A field for the number of a skill, and a button that uses it.</summary>
public sealed partial class GamePlayerEditorCompment : Component {
    [Stored] public Button? m_kCSP_UseSkillBtn;
    [Stored] public InputField? m_kCSP_SkillIDValue;

    protected override void OnStart() => m_kCSP_UseSkillBtn?.Clicked.Add(UseSkill);

    protected override void OnDestroyed() { if (m_kCSP_UseSkillBtn.Alive()) m_kCSP_UseSkillBtn.Clicked.Clear(); }

    void UseSkill() {
        if (LA_LuaManager.Instance.GetLuaGlobalEnv() == null) return;
        // Empty text, letters or a number beyond int end here without a message.
        if (!int.TryParse(m_kCSP_SkillIDValue?.Text, NumberStyles.Integer, CultureInfo.InvariantCulture, out int skill)) return;
        // The table must outlive the call below; it is disposed when the method ends.
        using var request = LA_LuaManager.Instance.NewArrayTable(skill, 0, 0, 0, 0);
        GamePlayerEditorLauncher.Call("SendMessage", "USE_SKILL_REQ", request);
    }
}
