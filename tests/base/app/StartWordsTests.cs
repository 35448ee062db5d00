/*
 * Checks that StartWords reads texts by language and key, reports unusable rows as faults, and can
 * find the program's own words without content.
 */
using Client.Base;
using Engine.Tests;
using Vexmoor;

namespace Client.Tests;

public sealed class StartWordsTests : EngineTest {
    [Fact]
    public void Each_language_has_its_own_words_and_what_cant_be_filled_in_is_left_out() {
        var faults = new List<TextTable.Fault>();
        var words = StartWords.Read("""
            #= <language>
            #=     <key> <text:text>
            english
                OK    Fine
                LEFT  {0} s left,\nat {1}
            German
                OK    Gut
                LEFT  noch {2} s
                OKAY  Gut
            thai
                OK    {0
            """, faults);
        Assert.Equal("0 s left,\nat 1", string.Format(words["english"]["LEFT"], 0, 1));
        Assert.Equal([new("OK", "Gut")], words["german"]);
        Assert.Empty(words["thai"]);
        // Rows count from the first header row. The eighth asks for {2}, which the English text
        // lacks, the ninth has a key that English lacks, and the eleventh leaves a brace open.
        Assert.Equal([8, 9, 11], faults.Select(static f => f.Line));
    }

    [Fact]
    public void The_program_has_them_without_any_content() {
        Assert.Equal(("Cancel", "取消"), (StartWords.Find("english", "BTN_CANCEL"), StartWords.Find("chinesesimplified", "BTN_CANCEL")));
        // Having words in a table does not make a language supported.
        Assert.False(AppConst.TryGetSupportedLanguage("German", out _));
    }
}
