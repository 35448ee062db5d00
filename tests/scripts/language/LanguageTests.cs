/*
 * Checks how a language choice is normalised, stored and announced, and how texts come from the
 * Lua function Language.CodeTrans. LanguageMain is static, so what one test sets outlives it: the
 * first test puts english back at its end, and the second drops its hold on the scripts before the
 * Lua manager shuts down.
 */
using Client.Scripts;
using Engine;
using Engine.Tests;
using Vexmoor;

namespace Client.Tests;

public sealed class LanguageTests : EngineTest {
    [Theory]
    [InlineData("Korean", "korean", "ko")]
    [InlineData("french", "english", "en")]
    [InlineData(null, "english", "en")]
    [InlineData("ChineseTraditional", "chinesetraditional", "zh_TW")]
    public void The_choice_is_kept(string? wanted, string language, string code) {
        int told = 0;
        LanguageMain.Init(() => told++);
        LanguageMain.SetLanguage(wanted);
        LanguageMain.UnInit();
        Assert.Equal((language, code, 1), (LanguageMain.GetCurrentLanguage(), LanguageMain.GetCurrentLanguageSimplifyCode(), told));
        Assert.Equal(language, Settings.GetText(AppConst.CONFIG_CURRENTLANGUAGE));
        // Two fallbacks differ here: choosing an unknown language such as french gives english,
        // while asking for the code of an unknown name gives af.
        Assert.Equal("af", LanguageMain.GetLanguageSimplifyCode("Klingon"));
        LanguageMain.SetLanguage("english");
    }

    [Fact]
    public void Texts_come_from_the_scripts_once() {
        Assert.Equal("Not Find Key>>>>>>>>5", LanguageMain.Get(5));         // a label may ask before there are scripts
        LA_LuaManager.Instance.Init(true);
        LA_LuaManager.Instance.GetLuaGlobalEnv()!.DoString(
            "asked = 0 Language = { CodeTrans = function(key) asked = asked + 1 return key == 5 and 'harbour' or nil end }");
        LanguageMain.Decode();
        for (int i = 0; i < 3; i++) Assert.Equal("harbour", LanguageMain.Get(5));
        Assert.Equal("Not Find Key>>>>>>>>6", LanguageMain.Get(6));
        // Three reads of 5 and one of 6 reach Lua twice in all, so a text that was found is kept.
        Assert.Equal(2, LA_LuaManager.Instance.GetGlobalPath<int>("asked"));
        LanguageMain.ForgetScripts();
        LA_LuaManager.Instance.UnInit(true);
        Assert.Equal("Not Find Key>>>>>>>>5", LanguageMain.Get(5));
    }
}
