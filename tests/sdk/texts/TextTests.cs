/*
 * Checks that a language code selects the matching texts and is remembered, and that each language
 * table fills the consent texts correctly.
 */
using Engine.Tests;
using Zk;

namespace Client.Tests.Sdk;

public sealed class TextTests : EngineTest {
    /// <summary>
    /// Codes match by exact spelling: "in" gives Masuk, while "id" and "ZH-CN" fall back to Login,
    /// though the code itself is still stored as given.
    /// </summary>
    [Theory]
    [InlineData("zh-cn", "登录")]
    [InlineData("in", "Masuk")]
    [InlineData("de", "Anmelden")]
    [InlineData("ZH-CN", "Login")]
    [InlineData("id", "Login")]
    public void The_texts_follow_the_language(string code, string login) {
        Env.LangCode = code;
        Env.LangCode = "";                              // no language: the old one stays
        Assert.Equal(login, LanguageManager.Instance.Login());
        Assert.Equal(code, Preference.Get(Env.languageKey, ""));
    }

    [Fact]
    public void Every_language_names_the_terms_and_the_policy_where_the_player_agrees() {
        var tables = typeof(ZkLang).Assembly.GetTypes()
            .Where(static t => t.IsSubclassOf(typeof(ZkLang)))
            .Select(static t => (ZkLang)Activator.CreateInstance(t)!).ToList();
        // Adding a language changes this number; a code used twice lowers it.
        Assert.Equal(13, tables.Select(static t => t.GetCurLang()).Distinct().Count());
        foreach (var table in tables)
            foreach (string text in (string[])[table.HaveReadAndAgree(), table.UserAgreeNoticeContentWithThirdPrivacy()])
                Assert.Matches(@"^[^{]*\{0\}[^{]*\{1\}[^{]*$", text);
    }
}
