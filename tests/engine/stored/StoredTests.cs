/*
 * Reads content text into objects whose members cover the kinds of values that can be stored, and
 * checks them there and in a copy. Asset.Parse gives a template whose Root already holds the
 * values, and Instantiate makes a copy of it. Look holds the expected values for both, so whatever
 * is lost in either step shows. The other tests go to the limits of numbers, to StoredType
 * directly, and to the line and words of the errors for faulty text.
 */
using System.Numerics;
using Engine.Assets;
using Engine.Maths;
using Engine.Scenes;

namespace Engine.Tests;

/// <summary>What content files say, read into components, records and data assets, and copied with them.</summary>
public sealed class StoredTests : EngineTest {
    public enum Mode { Quick, Slow }
    [Flags] public enum Place { Left = 1, Centre = 2, Middle = 8 }
    [Stored] public struct Corner { public Vector2 At; public Colour Colour; }
    [Stored] public abstract class Step { public float Seconds; }
    public sealed class Turn : Step { public float Angle = 45; }
    /// <summary>
    /// Left follows Times only through AfterLoad, so it tells when that is called: with "times": 8
    /// it must be 8, and would be 3 if AfterLoad ran before the members were read.
    /// </summary>
    public sealed class Pause : Step, IAfterLoad { [Stored] int Times { get; set; } = 3; public int Left; public void AfterLoad() => Left = Times; }
    [Stored] public sealed class Calls { public List<Step> Steps = []; public int Heard; }

    public class Base : Component { [Stored] public int First { get; set; } }
    public sealed class Everything : Base {
        [Stored] public bool Flag;
        [Stored] public long Big;
        /// <summary>
        /// The text doesn't name this member, so the setter is reached only when a copy is made and
        /// the 7 of the getter is handed on. It throws then, and the members after it must be
        /// copied all the same.
        /// </summary>
        [Stored] public uint Refusing { get => 7; set => throw new ArgumentException("never"); }
        [Stored] public string Text { get; private set; } = "";
        [Stored] public Mode Mode = Mode.Quick;
        [Stored] public Place Align;
        [Stored] public Quaternion Turned;
        [Stored] public Rect Area;
        [Stored] public Bounds Box;
        [Stored] public LayerMask Layers = -1;
        [Stored] public Curve Curve = new();
        [Stored] public Gradient? Fade;
        [Stored("corners")] public Corner[] Edges = [];
        /// <summary>
        /// The text gives only "at" for this corner, so the white set here has to survive the
        /// reading.
        /// </summary>
        [Stored] public Corner Lit = new() { Colour = Colour.White };
        [Stored] public List<Step> Steps { get; set; } = [];
        [Stored] public Dictionary<string, float> Numbers = [];
        /// <summary>
        /// Without a setter the object made here is filled in place, not replaced.
        /// </summary>
        [Stored] public Calls Calls { get; } = new();
        [Stored] public Transform? Target;
        [Stored] public SceneObject? Other;
        [Stored] public EngineObject? Any;
        [Stored] public List<Component?> Friends = [];
        public int NotStored = 5;
    }

    /// <summary>
    /// The member named Byte is an sbyte, hence the range from -128 to 127 in the rows below.
    /// </summary>
    [Stored] public sealed class Limits : Asset { public int Int; public uint Uint; public long Long; public ulong Ulong; public sbyte Byte; public float Float; }

    [Theory]
    [InlineData("int", "-2147483648", "2147483647", "2147483648")]
    [InlineData("uint", "0", "4294967295", "-1")]
    [InlineData("long", "-9223372036854775808", "9223372036854775807", "1.5")]
    [InlineData("ulong", "0", "18446744073709551615", "18446744073709551616")]
    [InlineData("byte", "-128", "127", "128")]
    [InlineData("float", "-3.4028235E+38", "3.4028235E+38", "1e39")]
    public void Numbers_go_to_the_end_of_their_range_and_no_further(string name, string least, string most, string other) {
        // Reads one number into the member of that name and gives back what was stored, written
        // the same way in any culture. The ends of long and ulong would not survive a detour
        // through double.
        string Back(string text) {
            var asset = Asset.Parse<Limits>($"{{ \"{name}\": {text} }}");
            var value = StoredType.Of(typeof(Limits)).Members.Single(m => m.Name == name).Get(asset);
            return Convert.ToString(value, System.Globalization.CultureInfo.InvariantCulture)!;
        }
        Assert.Equal((least, most), (Back(least), Back(most)));
        Assert.Contains("expected a", Assert.Throws<ContentException>(() => Back(other)).Message);
    }

    /// <summary>
    /// "big" is 2^53 + 1, the first whole number that a double can't hold: read as one it would end
    /// in 992. "#child" is used before the child appears in the text, so references can be settled
    /// only when all objects have been read.
    /// </summary>
    const string whole = """
        { "id": "me", "tag": "T", "layer": "Ground", "active": false, "position": [1, 2, 3], "rotation": [0, 90, 0], "scale": [2, 2, 2],
          "components": [ { "type": "Everything", "enabled": false, "first": 4, "flag": true, "big": 9007199254740993, "text": "Tür", "mode": "Slow", "align": "Centre, Middle",
            "turned": [0, 0, 90], "area": [1, 2, 3, 4], "box": [0, 1, 0, 2, 2, 2], "layers": ["Ground"],
            "curve": [[0, 1], [2, 0], [3, 5, 0, 0]], "fade": [[0, "#FFFFFF"], [1, "#FF000000"]],
            "corners": [ { "at": [1, 2] }, { "colour": "#00FF00" } ], "lit": { "at": [3, 4] },
            "steps": [ { "type": "Turn", "seconds": 2 }, { "type": "Pause", "times": 8 } ], "numbers": { "_A": 0.5 },
            "calls": { "steps": [ { "type": "Turn", "angle": 30 } ] },
            "target": "#child", "other": "#me", "any": "#child", "friends": ["#child", "#me", ""] } ],
          "children": [ { "id": "child", "name": "Child", "components": [ { "type": "Base" } ] } ] }
        """;

    /// <summary>
    /// Text is declared as never null, so a null in the file must become an empty text.
    /// </summary>
    [Fact]
    public void No_text_is_an_empty_one() =>
        Assert.Equal("", Asset.Parse<ObjectTemplate>("""{ "components": [ { "type": "Everything", "text": null } ] }""").Root.Get<Everything>()!.Text);

    [Fact]
    public void A_text_fills_all_kinds_of_members_and_a_copy_has_them_too() {
        // The text names this layer, and an unknown name would be refused, so it has to exist
        // before parsing.
        Layers.SetName(9, "Ground");
        var template = Asset.Parse<ObjectTemplate>(whole);
        Look(template.Root, template.Root, "ObjectTemplate");
        var copy = template.Instantiate();
        Assert.Contains("never", TakeError());                   // a setter that refuses stops no other
        Look(copy, copy, "ObjectTemplate(Clone)");
        // Equal values aren't enough: a step or curve shared with the template would let a change
        // in one object reach the other.
        Assert.NotSame(template.Root.Get<Everything>()!.Steps[0], copy.Get<Everything>()!.Steps[0]);
        Assert.NotSame(template.Root.Get<Everything>()!.Curve, copy.Get<Everything>()!.Curve);
    }

    /// <summary>
    /// The root is that of the tree being checked, so references in a copy have to lead into the
    /// copy and not back into the template.
    /// </summary>
    static void Look(SceneObject o, SceneObject root, string name) {
        Assert.Equal((name, "T", 9, false), (o.Name, o.Tag, o.Layer, o.Active));
        Assert.Equal((new Vector3(1, 2, 3), new Vector3(2)), (o.Transform.LocalPosition, o.Transform.LocalScale));
        Assert.Equal(90, o.Transform.LocalEulerAngles.Y, 0.01f);
        var c = o.Get<Everything>()!;
        Assert.Equal((false, 4, true, 9007199254740993, "Tür", Mode.Slow, Place.Centre | Place.Middle),
            (c.Enabled, c.First, c.Flag, c.Big, c.Text, c.Mode, c.Align));
        // The box is written as its centre and then its extents, not its full size. Layer 9 alone
        // is the bit 1 << 9 = 512.
        Assert.Equal((new Rect(1, 2, 3, 4), new Vector3(2), 1 << 9), (c.Area, c.Box.Extents, c.Layers.Bits));
        // Halfway between the keys (0, 1) and (2, 0) the curve is at 0.5.
        Assert.Equal((0.5f, 90f), (c.Curve.At(1), MathF.Round(c.Turned.ToEuler().Z)));
        // The last two digits of a colour are its alpha: it goes from 1, where they are left out,
        // to 0, and is 0.5 in the middle.
        Assert.Equal(0.5f, c.Fade!.At(0.5f).A);
        Assert.Equal((new Vector2(1, 2), new Colour(0, 1, 0)), (c.Edges[0].At, c.Edges[1].Colour));
        Assert.Equal((new Vector2(3, 4), Colour.White), (c.Lit.At, c.Lit.Colour));              // what is left out stays
        // The first step leaves out its angle and keeps the 45 of its class.
        Assert.Equal((2f, 45f, 8), (c.Steps[0].Seconds, ((Turn)c.Steps[0]).Angle, ((Pause)c.Steps[1]).Left));
        Assert.Equal((0.5f, 30f, 5), (c.Numbers["_A"], ((Turn)c.Calls.Steps[0]).Angle, c.NotStored));
        var child = root.Transform.Child(0);
        // The type of the member decides what "#child" gives: the transform for a Transform, the
        // object itself for an EngineObject. In the list of components it is the transform again,
        // and an empty text gives null.
        Assert.Equal((child, root, child.SceneObject), (c.Target, c.Other, c.Any));
        Assert.Equal([child, root.Transform, null], c.Friends);
    }

    [Fact]
    public void Members_stand_base_first_and_can_be_read_by_name() {
        var type = StoredType.Find("Everything")!;
        Assert.Equal(["first", "flag", "big"], type.Members.Take(3).Select(m => m.Name));
        var c = new SceneObject("o").Add<Everything>();
        var text = type.Members.Single(m => m.Name == "text");
        // Setting works here although the property's setter is private.
        text.Set(c, "x");
        Assert.Equal(("x", typeof(string)), (text.Get(c), text.Type));
        Assert.Null(StoredType.Find("Nothing"));
    }

    /// <summary>
    /// Lines count from 1 and are those of the fault, not of where reading stopped: a [ that is
    /// never closed is reported where it stands. The row with an empty expectation checks only the
    /// line and the kind of exception.
    /// </summary>
    [Theory]
    [InlineData("{ \"components\": [\n { \"type\": \"Everything\", \"speeed\": 1 } ] }", 2, "Everything has no \"speeed\"")]
    [InlineData("{ \"components\": [ { \"type\": \"Everything\",\n\n \"mode\": \"Fast\" } ] }", 3, "expected one of Quick, Slow")]
    [InlineData("{ \"components\": [ { \"type\": \"Everything\", \"First\": 1 } ] }", 1, "write \"first\"")]
    [InlineData("{ \"components\": [ { \"type\": \"Everything\", \"first\": 1.5 } ] }", 1, "whole number")]
    [InlineData("{ \"components\": [ { \"type\": \"Everything\", \"steps\": [ {\n \"type\": \"Base\" } ] } ] }", 2, "no class \"Base\" that is a Step")]
    [InlineData("{ \"components\": [ { \"type\": \"Evrything\" } ] }", 1, "no component \"Evrything\": write \"Everything\"")]
    [InlineData("{ \"components\": [ { \"type\": \"Everything\", \"layers\": [ \"Ground\",\n \"Grund\" ] } ] }", 2, "no layer \"Grund\": write \"Ground\"")]
    [InlineData("{ \"layer\": \"Nowhere\" }", 1, "no layer \"Nowhere\"; there are Ground")]
    [InlineData("{ \"components\": [ { \"type\": \"Everything\", \"corners\": [ { \"at\": [0,\n \"x\"] } ] } ] }", 2, "\"at\": expected a number")]
    [InlineData("{ \"component\": [] }", 1, "an object has no \"component\"")]
    [InlineData("{ \"position\": [1, 2] }", 1, "expected 3 numbers")]
    [InlineData("{ \"name\": \"a\", \"name\": \"b\" }", 1, "twice")]
    [InlineData("{ \"name\": ", 1, "")]
    [InlineData("{ \"components\": [\n {\n \"type\": \"Base\" }\n", 1, "the [ that stands here is never closed")]
    [InlineData("{ \"components\": [\n {\n \"type\": \"Base\"\n ] }", 4, "] stands here, but the { of line 2 isn't closed")]
    [InlineData("{\n \"name\": \"a\n}", 2, "no \" at its end")]
    [InlineData(" \n", 1, "the file is empty")]
    public void A_strict_reader_names_line_and_fault(string text, int line, string expected) {
        // Ground is the one named layer, which the hints for "Grund" and "Nowhere" rely on.
        Layers.SetName(9, "Ground");
        var error = Assert.Throws<ContentException>(() => Asset.Parse<ObjectTemplate>(text));
        Assert.Equal(line, error.Line);
        Assert.Contains(expected, error.Message);
    }
}
