/*
 * Checks how a text table turns rows into named values and how it words its faults. Lines starting
 * with "#=" declare the forms that rows may take, and indented forms describe lines that belong to
 * the row above them. Read puts the shared forms before the rows of a test and answers the lookup
 * of "ui/things" from memory. Faults are collected beside the rows that could be read, so tests
 * look at both lists.
 */
using Client.Base;

namespace Client.Tests.Base;

/// <summary>Rows of text tables, and what their writers are told.</summary>
public class TextTableTests {
    const string Forms = """
        # Comments and empty lines are nobody's rows.
        #= <thing:ui/things> <price:count> | <name:text> | <name:text>
        #= [<stall> <x:number>]
        #=     wants <thing:ui/things> at <place>
        #=     walks <way:places>

        """;

    static TextTable Read(string rows) =>
        new((Forms + rows).ReplaceLineEndings("\n"),
            static path => path == "ui/things" ? "# all\n#= <key>\n[sea]\nLantern 1\nBoat 1\nRope#FF8800 2\n" : null);

    [Fact]
    public void Rows_have_their_values_under_the_names_of_their_form() {
        var table = Read("[quay -2.5]\r\nRope#FF8800 12 | A rope | 绳子\r\n    wants Boat at mill\n"
            + "    walks 1 2 3 > 4 5 -6.5 | 0 0 0\n\nLantern 3 | Its last line | has no end");
        Assert.Empty(table.Faults);
        Assert.Equal([6, 7, 11], table.Rows.Select(static r => r.Line));
        Assert.Equal(("quay", -2.5), (table.Rows[0].Values["stall"], table.Rows[0].Values["x"]));
        Assert.Equal(("Rope#FF8800", 12), (table.Rows[1].Values["thing"], table.Rows[1].Values["price"]));
        // A name that occurs twice in a form collects its values in a list, in the order of the
        // row.
        Assert.Equal(["A rope", "绳子"], (List<object>)table.Rows[1].Values["name"]);
        Assert.Equal("Boat", table.Rows[1].Below[0].Values["thing"]);
        // The way is kept as written, with its separators, although its numbers are checked.
        Assert.Equal(["mill", "1 2 3 > 4 5 -6.5 | 0 0 0"], [table.Rows[1].Below[0].Values["place"], table.Rows[1].Below[1].Values["way"]]);
        Assert.Equal("has no end", ((List<object>)table.Rows[2].Values["name"])[1]);
    }

    /// <summary>
    /// The message names what was expected and where, and offers the nearest known word for a
    /// misspelt one. "Rope" is not enough for "Rope#FF8800": the key has to be given in full.
    /// </summary>
    [Theory]
    [InlineData("Lantrn 3 | a | b", "ui/things.txt has no \"Lantrn\": write \"Lantern\"")]
    [InlineData("Rope 3 | a | b", "ui/things.txt has no \"Rope\": write \"Rope#FF8800\"")]
    [InlineData("Lantern five | a | b", "expected a whole number as \"price\" at \"five | a | b\": a row is <thing:ui/things> <price:count> | <name:text> | <name:text>")]
    [InlineData("Lantern 1.5 | a | b", "expected a whole number as \"price\"")]
    [InlineData("Lantern 3 | only English", "expected \"|\" at the end")]
    [InlineData("Lantern 3 | a |", "expected a text as \"name\" at the end")]
    [InlineData("Lantern 3 | a | b | too many", "expected its end at \"| too many\"")]
    [InlineData("[quay here]", "expected a number as \"x\" at \"here]\"")]
    [InlineData("[quay 1] 2", "expected its end at \"2\"")]
    [InlineData("Lantern 3 | a | b\n    wnats Lantern at mill", "nobody knows \"wnats\": write \"wants\"")]
    [InlineData("Lantern 3 | a | b\n    walks 1 2 > 3", "expected x y z")]
    public void A_row_that_fits_no_form_is_told_and_the_others_count(string row, string expected) {
        var table = Read(row + "\nRope#FF8800 1 | a | b");
        var fault = Assert.Single(table.Faults);
        Assert.Equal(6 + row.Count(static c => c == '\n'), fault.Line);
        Assert.Contains(expected, fault.Text);
        Assert.Equal("Rope#FF8800", table.Rows[^1].Values["thing"]);
    }

    [Fact]
    public void What_belongs_to_a_lost_row_is_lost_with_it() {
        var table = Read("Lantern 3 | a | b\nLantern x\n    wants Lantern at mill");
        Assert.Single(table.Faults);
        // The indented line must not slip under the earlier Lantern row, nor be told as a second
        // fault.
        Assert.Empty(Assert.Single(table.Rows).Below);
        Assert.Contains("\"coutn\" is no kind of value: write \"count\"", Assert.Single(new TextTable("#= <a> <b:coutn>", static _ => null).Faults).Text);
        // What can take no row at all is told once, not for each of them.
        var fault = Assert.Single(new TextTable("#= <key> <says:text> <coins:count>\nhello Fine wind 3\nbye Farewell 4", static _ => null).Faults);
        const string told = "\"says\" goes on to the end of the row, and leaves nothing for \"coins\": write a | between them, in the rows, too";
        Assert.Equal((1, told), (fault.Line, fault.Text));
    }
}
