using Client.Base;
using Client.Scripts;

namespace Client.UI;

/// <summary>What the interface does at the start, in each frame and at the end.</summary>
public static class UIStart {
    public static void Join(AreaSteps steps) {
        ScriptTypes.Add(Exports.Types);
        LanguageMain.AddTranslator = static label => { if (label.Get<LangTransUtils_TMP>() == null) label.Add<LangTransUtils_TMP>(); };
    }
}
