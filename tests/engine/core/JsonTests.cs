/*
 * Checks how objects are written as JSON and read back, with the expected text spelled out in
 * full. Json.Write must give the same text under any locale, and Json.Read must cope with missing,
 * unknown and reordered names. Hand-written text may hold comments and trailing commas, and
 * mistakes in it are reported with their line.
 */
using System.Globalization;
using System.Numerics;
using System.Text.Json;
using Engine.Maths;

namespace Engine.Tests;

public class JsonTests {
    class Base { public string First = ""; }
    class Record : Base {
        public string? Text = null;
        public float Number { get; set; } = 0.5f;
        public Vector3 Place;
        public Colour Tint { get; set; }
        public Rect Area;
        public List<Record> Parts = [];
        public int[] Numbers { get; set; } = [];
        public DayOfWeek Day;
        /// <summary>
        /// This one cannot be set, the next is static and the last is internal; none of them may
        /// show up in the text.
        /// </summary>
        public double Double => Number * 2;
        public static int Shared = 7;
        internal int Hidden = 8;
    }
    record struct Pair(int Key, string Value);

    [Fact]
    public void Records_are_written_in_their_order_whatever_the_locale() {
        var old = CultureInfo.CurrentCulture;
        // With a decimal comma, a number like 2.5 would break the text if the locale had a say.
        CultureInfo.CurrentCulture = new CultureInfo("") { NumberFormat = { NumberDecimalSeparator = "," } };
        try {
            var record = new Record {
                Place = new(1, 2.5f, -3), Tint = new(1, 0, 0.25f), Area = new(1, 2, 3, 4),
                Numbers = [1, 2], Day = DayOfWeek.Friday, First = "汉字 \"<b>\"",
            };
            string text = Json.Write(record);
            // Members of the base class come first, then fields and properties mixed as declared.
            // A missing string is written as an empty one and an enum as its number, so Friday is
            // 5.
            Assert.Equal("""
                {"First":"汉字 \"<b>\"","Text":"","Number":0.5,"Place":{"x":1,"y":2.5,"z":-3},"Tint":{"r":1,"g":0,"b":0.25,"a":1},"Area":{"x":1,"y":2,"width":3,"height":4},"Parts":[],"Numbers":[1,2],"Day":5}
                """, text);
            // Writing what was read must give the same text again, which covers each member at
            // once.
            Assert.Equal(text, Json.Write(Json.Read<Record>(text)));
            Assert.Equal("{\n  \"Key\": 1,\n  \"Value\": \"\"\n}", Json.Write(new Pair(1, null!), indented: true));
        } finally { CultureInfo.CurrentCulture = old; }
    }

    [Fact]
    public void Reading_keeps_what_the_text_leaves_out() {
        // Number is not in the text and keeps 0.5, an unknown name is skipped with all it holds,
        // and null turns into an empty string.
        var record = Json.Read<Record>("""{ "Unknown": [{}], "Text": null, "Tint": { "r": 0.5 }, "Parts": [{ "First": "a" }] }""");
        Assert.Equal(("", 0.5f, 0.5f, "a"), (record.Text, record.Number, record.Tint.R, record.Parts[0].First));
        Assert.Equal(new Pair(3, "x"), Json.Read<Pair>("""{"Value":"x","Key":3}"""));
        // Nothing, an open object, null, a list, a wrong type and two values in a row: each is an
        // error, not an empty record.
        foreach (string bad in new[] { "", "{", "null", "[]", """{"Number":"x"}""", "{} {}" })
            Assert.ThrowsAny<JsonException>(() => Json.Read<Record>(bad));
    }

    [Fact]
    public void What_people_write_is_read_and_a_mistake_has_its_place() {
        // Has a byte order mark, both kinds of comment and a comma after the last value.
        const string text = "\uFEFF{ // a note\n \"Key\": 3, /* and\n another */ \"Value\": \"x\",\n}";
        Assert.Equal(new Pair(3, "x"), Json.Read<Pair>(text));
        using var document = Json.Parse(text);
        Assert.Equal(3, document.RootElement.GetProperty("Key").GetInt32());
        // Lines count from one, and the value is missing in the third. Without a name for the
        // source, the message begins with the line alone.
        Assert.StartsWith("notes.json(3): ", Assert.ThrowsAny<JsonException>(() => Json.Read<Pair>("{\n\"Key\": 1,\n\"Value\": }", "notes.json")).Message);
        Assert.StartsWith("line 2: ", Assert.ThrowsAny<JsonException>(() => Json.Parse("{\n\"Key\" 1 }")).Message);
        Assert.Contains("notes.json(1): ", Assert.ThrowsAny<JsonException>(() => Json.Read<Pair>("""{ "Key": "one" }""", "notes.json")).Message);
    }
}
