/*
 * Checks that elements read their stored states and that GraphicSwitch puts the values of the
 * chosen state on their components. Text turns property names, with one value per state, into the
 * stored base64 form, and Make instantiates an element named "Thing" from a JSON template holding
 * it. The first tests feed in damaged or older records, the middle ones go through the properties
 * one by one, and the last ones cover groups, switches made during a switch, and pointer events.
 */
using System.Numerics;
using Client.UI;
using Engine;
using Engine.Assets;
using Engine.Inputs;
using Engine.Maths;
using Engine.Scenes;
using Engine.Tests;
using Engine.UI;
using MemoryPack;

namespace Client.Tests;

/// <summary>Elements take the states that their templates store.</summary>
public sealed class StateTests : EngineTest {
    /// <summary>
    /// One stored entry, which the rows below append to different leading bytes. The spaces are for
    /// reading only and are stripped before the hex is parsed. Its state 1 turns the object off,
    /// which is how the test sees that it was read.
    /// </summary>
    const string ActiveEntry = "03 F9FFFFFF 06000000 416374697665 F3FFFFFF 0C000000 415149414141414241413D3D 00000000";

    /// <summary>
    /// Position in Values is the state index, so ("Size", [a, b]) gives a in state 0 and b in state
    /// 1. The array must be resized before SetValue can fill it. The list handed to Serialize is
    /// dropped, so nothing it may collect reaches the element.
    /// </summary>
    static string Text(params (string Property, object[] Values)[] states) {
        var container = new GraphicSwitchContainer();
        foreach (var (property, values) in states) {
            var processor = ProcessorFactory.Create(property)!;
            processor.ResizeDataArray(values.Length);
            for (int i = 0; i < values.Length; i++) processor.SetValue(i, values[i]);
            container.switches!.Add(processor.Serialize([]));
        }
        return Convert.ToBase64String(MemoryPackSerializer.Serialize(container));
    }

    /// <summary>
    /// The doubled dollar sign makes double braces the placeholders, so that single ones stay plain
    /// JSON. Base64 holds no quotes or backslashes and can go into the string as it is. Pass active
    /// as false when a component has to be added before the object first wakes.
    /// </summary>
    static UIGraphicSwitch Make(string states, string components = """{ "type": "Image" }""", string children = "", bool active = true) =>
        Asset.Parse<ObjectTemplate>($$"""
            {
                "name": "Thing", "active": {{(active ? "true" : "false")}},
                "components": [ {{components}}, { "type": "UIGraphicSwitch", "states": "{{states}}" } ],
                "children": [ {{children}} ]
            }
            """).Instantiate().Get<UIGraphicSwitch>()!;

    [Theory]
    [InlineData("02 01000000 01000000" + ActiveEntry, 2, 0)]
    [InlineData("02 01000000 01000000" + ActiveEntry + "FFFFFF", 2, 0)]                                                          // more than it says
    [InlineData("02 01000000 01000000 03 06000000 410063007400690076006500 F3FFFFFF 0C000000 415149414141414241413D3D 00000000", 2, 0)]
    [InlineData("02 01000000 01000000 03 F9FFFFFF FF7F0000 416374697665 F3FFFFFF 01000000 415149414141414241413D3D 00000000", 2, 0)] // wrong numbers of letters
    [InlineData("02 01000000 02000000" + ActiveEntry, 0, 1)]                                                                      // cut
    [InlineData("03 01000000 01000000" + ActiveEntry, 0, 1)]                                                                      // of a later version
    [InlineData("01 01000000", 0, 1)]
    [InlineData("02 01000000 FFFFFF7F" + ActiveEntry, 0, 1)]
    [InlineData("02 01000000 01000000 03 F9FFFFFF 06000000 416374697666 00000000 00000000", 0, 0)]                                // names what isn't there
    [InlineData("", 0, 0)]
    public void Stored_states_are_read_or_told_to_be_broken(string bytes, int count, int errors) {
        List<string> told = [];
        // Hooked up before Make, because the states are read, and complaints written, while the
        // element is made.
        Log.Written += (text, _, kind) => { if (kind != LogKind.Info) told.Add(text); };
        var element = Make(Convert.ToBase64String(Convert.FromHexString(bytes.Replace(" ", ""))));
        Assert.Equal(count, element.GetMaxState());
        Assert.Equal(errors, Errors.Count);
        Assert.All(Errors, static e => Assert.Contains("Thing", e));
        // An unknown property name is no error, yet it leaves no states and must still be told
        // with the element's name. An empty string is simply an element without states, and
        // nothing is told.
        Assert.Equal(count == 0 && bytes != "", told.Exists(static line => line.Contains("Thing")));      // says whose they are
        Errors.Clear();
        element.GraphicSwitch(1);
        // With no states the switch does nothing and the object stays active as made; with two,
        // state 1 has turned it off.
        Assert.Equal(count == 0, element.SceneObject.Active);
    }

    [Fact]
    public void One_broken_property_is_told_and_leaves_the_others() {
        var container = new GraphicSwitchContainer();
        // The two bad entries come before the good one, so Size reaches its second value only if
        // reading goes on after a failure.
        container.switches!.Add(new() { type = "Sprite", jsonData = "", referenceIndices = [-1, 7] });           // of no references
        container.switches.Add(new() { type = "Scale", jsonData = "AQIA", referenceIndices = [] });              // cut
        byte[] stored = Convert.FromBase64String(Text(("Size", [new Vector2(1), new Vector2(2)])));
        container.switches.Add(MemoryPackSerializer.Deserialize<GraphicSwitchContainer>(stored)!.switches![0]);
        List<string> told = [];
        Log.Written += (text, _, kind) => { if (kind == LogKind.Warning) told.Add(text); };
        var element = Make(Convert.ToBase64String(MemoryPackSerializer.Serialize(container)));
        element.GraphicSwitch(1);
        Assert.Equal(new Vector2(2), element.RectTransform!.SizeDelta);
        Assert.Contains("Scale", TakeError());
        // Takes the first quoted word of each warning, which has to be the property's name, in
        // stored order.
        Assert.Equal(["Sprite", "Scale"], told.Select(static line => line.Split('"')[1]));
        Assert.All(told, static line => Assert.Contains("Thing", line));
    }

    /// <summary>
    /// Stored data outlives the code, so the order, number and size of the members are fixed here.
    /// Changing a record in a way that moves these bytes makes states already stored unreadable or
    /// wrong.
    /// </summary>
    [Fact]
    public void Records_keep_their_bytes() {
        static string Hex<T>(T record) => Convert.ToHexString(MemoryPackSerializer.Serialize(record));
        static T Read<T>(string hex) => MemoryPackSerializer.Deserialize<T>(Convert.FromHexString(hex))!;
        Assert.Equal("020100", Hex(new ChildControlData { ChildControlWidth = true }));
        Assert.Equal("0400000000020000000000000000", Hex(new UIGridLayoutGroup()));
        // A part that is set takes 3 bytes, its member count and two flags as in 020100 above,
        // while a part left null takes one. That is why one 3 and two 1s follow the 4 of
        // Direction.
        Assert.Equal(1 + 4 + 3 + 1 + 1 + 16 + 4 + 1 + 4, Hex(new FlexibleLayoutGroupData { UseChildScale = new() }).Length / 2);
        Assert.Equal((25, 30, 1 + 26 + 8),
            (Hex(new UIContentSizeFitter()).Length / 2, Hex(new UILayoutElement()).Length / 2, Hex(new UDUITranspanrentColorGroup()).Length / 2));
        // The 4 taken off is the length that MemoryPack writes before the array's items.
        Assert.Equal(69, Hex(new ArrayWrapper<VertexGradient> { items = [default] }).Length / 2 - 4);

        // The first byte is the number of members. This record stops after four, and those it
        // lacks, such as PaddingLeft, must come out with their defaults.
        var older = Read<FlexibleLayoutGroupData>("04 01000000 FF 020100 FF".Replace(" ", ""));
        Assert.Equal((FlexibleLayoutGroup.Direction.Vertical, true, 0), (older.Direction, older.ControlChildSize!.ChildControlWidth, older.PaddingLeft));
        // Defaults of missing members are not all zero: ConstraintCount must be 2, and colorList
        // an empty list instead of null.
        Assert.Equal((2, 0), (Read<UIGridLayoutGroup>("0101000000").ConstraintCount, Read<TMPRichColorChange>("00").colorList.Count));
        // MemoryPack throws when a record counts more members than the type has; here the count is
        // 12.
        Assert.ThrowsAny<Exception>(() => Read<FlexibleLayoutGroupData>("0C00000000"));
    }

    // What one property makes of an element in state 1, as the element then says.
    public static TheoryData<string, object, string, Func<UIGraphicSwitch, object?>, object> Properties => new() {
        { "Size", new Vector2(30, 40), "", s => s.RectTransform!.SizeDelta, new Vector2(30, 40) },
        { "Scale", new Vector2(2, 3), "", s => s.RectTransform!.LocalScale, new Vector3(2, 3, 1) },
        { "Offset", new Vector4(10, 20, 30, 40), "",
            s => (s.RectTransform!.CornerMin, s.RectTransform.CornerMax), (new Vector2(10, 40), new Vector2(-30, -20)) },
        { "ColorFulness", 0f, "",
            s => string.Join(' ', s.SceneObject.GetAllBelow<Graphic>(includeInactive: true).Select(static g => g.m_ColorFulness)), "0 0 1 1" },
        { "LayoutPadding", new Vector4(1.9f, -2.7f, 3.5f, 0), """{ "type": "GridLayout" }""",
            s => s.SceneObject.Get<GridLayout>()!.Padding is var p ? (p.Left, p.Top, p.Right, p.Bottom) : null, (1, -2, 3, 0) },
        { "LayoutDirection", FlexibleLayoutGroup.Direction.Vertical, """{ "type": "FlexibleLayoutGroup" }""",
            s => s.SceneObject.Get<LineLayout>()!.Vertical, true },
        { "FlexibleLayoutGroup", new FlexibleLayoutGroupData { ControlChildSize = new() { ChildControlHeight = true }, Spacing = 4 },
            """{ "type": "FlexibleLayoutGroup" }""",
            s => s.SceneObject.Get<LineLayout>() is { } l ? (l.ControlSize, l.Expand, l.Spacing) : null, (Axes.Height, Axes.Both, 4f) },
        { "LayoutElement", new UILayoutElement {
                UILayoutOptions = LayoutOptions.PreferredWidth | LayoutOptions.MinWidth, PreferredWidth = 7, MinWidth = 5, MinHeight = 3 },
            """{ "type": "LayoutElement" }""",
            s => s.SceneObject.Get<LayoutElement>() is { } e ? (e.PreferredSize, e.MinSize, e.FlexibleSize) : null,
            (new Vector2(7, -1), new Vector2(5, -1), new Vector2(-1)) },
        { "Localization", " 123 ", """{ "type": "Label", "text": "old" }""", s => s.TMP_Text_1!.Text, "text 123" },
        { "Localization", "a123", """{ "type": "Label", "text": "old" }""", s => s.TMP_Text_1!.Text, "old" },
        { "TMPRichColorChange", new TMPRichColorChange { colorList = [new(1, 0, 0), new(0, 1, 0), new(0, 0, 1)] },
            """{ "type": "Label", "text": "<COLOR=#12345678>a</color> <color=#123456>b</color><color=#1" }""",
            s => s.TMP_Text_1!.Text, "<color=#FF0000>a</color> <color=#00FF00>b</color><color=#1" },
        { "TMPAlignment", TextAlign.Right | TextAlign.Bottom, """{ "type": "Label" }""", s => (int)s.TMP_Text_1!.Align, 1028 },
        { "ButtonInteractable", false, """{ "type": "Button" }""", s => s.SceneObject.Get<Button>()!.Enabled, false },
        { "CanvasGroupAlpha", 0.5f, """{ "type": "UIGroup" }""", s => s.SceneObject.Get<UIGroup>()!.Alpha, 0.5f },
    };

    /// <summary>
    /// Some rows pin down conversions. Offset is stored as left, top, right, bottom, so (10, 20,
    /// 30, 40) gives the corners (10, 40) and (-30, -20). LayoutPadding drops fractions towards
    /// zero, so -2.7 becomes -2. LayoutElement takes only what its options name, so MinHeight 3
    /// stays -1. Localization trims and translates a numeric key but leaves the text alone for
    /// "a123". TMPRichColorChange recolours complete tags in order and skips the cut one.
    /// </summary>
    [Theory]
    [MemberData(nameof(Properties))]
    public void A_state_changes_what_it_names(string property, object value, string component, Func<UIGraphicSwitch, object?> shown, object expected) {
        UIGraphicSwitch.Translate = static key => $"text {key}";
        // Both states hold the same value, so the row need not say which is which. The children
        // serve ColorFulness, whose "0 0 1 1" means that the element's Image and the Label of the
        // inactive child changed, while the RawImage that opted out and the Polygon kept 1.
        var element = Make(Text((property, [value, value])), component.Length > 0 ? component : """{ "type": "UIRect" }, { "type": "Image" }""",
            """
            { "active": false, "components": [ { "type": "Label" } ] },
            { "components": [ { "type": "RawImage", "m_IsOpenColorFulness": false } ] },
            { "components": [ { "type": "Polygon" } ] }
            """);
        // Gives the depth a value of its own, so that the Scale row shows it being set to 1 and
        // not kept at 5.
        element.Transform.LocalScale = new(1, 1, 5);
        element.GraphicSwitch(1);
        Assert.Equal(expected, shown(element));
        element.GraphicSwitch(7);                           // has no such state: no record changes anything, and nothing fails
    }

    [Fact]
    public void The_text_may_be_the_graphic_of_another_object() {
        UIGraphicSwitch.Translate = static key => $"text {key}";
        var element = Make(Text(("Localization", ["7", "8"]), ("TMPOverrideTags", [false, true])),
            """{ "type": "UIRect" }""", """{ "components": [ { "type": "Label" } ] }""");
        var text = element.SceneObject.GetBelow<Label>()!;
        // The element has no graphic itself, so both properties can reach the label only through
        // this assignment.
        element.Graphic = text;
        element.GraphicSwitch(1);
        Assert.Equal(("text 8", true), (text.Text, text.IgnoresColourTags));
    }

    [Fact]
    public void A_label_that_is_translated_reads_what_its_state_says_also_when_it_is_seen_again() {
        UIGraphicSwitch.Translate = static key => $"text {key}";
        var element = Make(Text(("Localization", ["7", "8"])),
            """{ "type": "UIRect" }, { "type": "Label" }, { "type": "LangTransUtils_TMP", "sid": "7", "ctrlByProgram": false }""");
        element.GraphicSwitch(1);
        // Waking runs the translating component again. It was made with sid 7, and must not put
        // "text 7" back over the state's text.
        element.SceneObject.Active = false;
        element.SceneObject.Active = true;
        Assert.Equal("text 8", element.TMP_Text_1!.Text);
    }

    [Fact]
    public void A_copy_of_an_element_that_lives_has_its_states_too() {
        var element = Make(Text(("Color", [new Colour(1, 0, 0), new Colour(0, 1, 0)])));
        element.GraphicSwitch(1);
        // Copied after a switch, when the original has long read its states. The copy then goes to
        // red while the original stays green, so the two share no current state.
        var copy = element.SceneObject.Copy().Get<UIGraphicSwitch>()!;
        copy.GraphicSwitch(0);
        Assert.Equal((new Colour(1, 0, 0), new Colour(0, 1, 0)), (copy.Graphic_1!.Colour, element.Graphic_1!.Colour));
    }

    /// <summary>Asks for a state as soon as it is there.</summary>
    sealed class Wisher : Component {
        public Action? Wish;
        protected override void OnEnabled() => Wish?.Invoke();
    }

    [Fact]
    public void The_wish_that_came_last_holds() {
        var wisher = Make(Text(("Active", [false, true, true])), active: false);
        var other = Make(Text(("Size", [new Vector2(10), new Vector2(11), new Vector2(12)])));
        var group = new SceneObject("Group").Add<UIGraphicSwitchGroup>();
        group.uiGraphicSwitches = [wisher, null, other];
        // Wish can be set after Add because the object is inactive and OnEnabled has not run yet.
        wisher.SceneObject.Add<Wisher>().Wish = () => group.GraphicSwitch(2);
        // State 1 wakes the wisher, which asks the group for state 2 while the first round is
        // still under way. The inner round sets Size to 12, and the outer one must not go on to
        // put 11 over it. The null member has to be passed over.
        group.GraphicSwitch(1);
        Assert.Equal(new Vector2(12), other.RectTransform!.SizeDelta);

        var restless = Make(Text(("Active", [false, true, false, true])), active: false);           // being woken, it asks to be put to sleep and woken
        restless.SceneObject.Add<Wisher>().Wish = () => { for (int i = 0; i < 4; i++) restless.GraphicSwitch(i); };
        // States 1 and 3 wake the object again, and each waking starts the loop anew. The switch
        // has to give up with an error that names the element instead of recursing without end.
        restless.GraphicSwitch(1);
        Assert.Contains("Thing", TakeError());
        // The group must still work after that error. State 0 turns the wisher off, so no new wish
        // gets in the way.
        group.GraphicSwitch(0);
        Assert.Equal(new Vector2(10), other.RectTransform.SizeDelta);
    }

    [Fact]
    public void A_row_of_a_choice_that_shows_another_option_looks_like_any_other() {
        var row = Make(Text(("Size", [new Vector2(10), new Vector2(11)])));
        row.SceneObject.Add<UIGraphicSwitchGroup>().uiGraphicSwitches = [row];
        var option = row.SceneObject.Add<DropDownNewSwtich>();
        // Select shows as state 1, hence 11. Init must take the row back to state 0, or a row used
        // for another option would still look selected.
        option.SetDropDownState(DropDownNew.DropDownState.Select);
        Assert.Equal(new Vector2(11), row.RectTransform!.SizeDelta);
        option.Init();
        Assert.Equal(new Vector2(10), row.RectTransform.SizeDelta);
    }

    [Fact]
    public void A_group_collects_its_own_members() {
        SceneObject New(string name, Transform? above, params Type[] components) {
            var made = new SceneObject(name, above);
            foreach (var type in components) made.Add(type);
            return made;
        }
        var outer = New("outer", null, typeof(UIGraphicSwitchGroup));
        var plain = New("plain", outer.Transform, typeof(UIGraphicSwitch));
        // Sits directly under the outer group like "plain", so the flag alone keeps it out.
        New("out", outer.Transform, typeof(UIGraphicSwitch)).Get<UIGraphicSwitch>()!.excludeFromGroupAutoRefresh = true;
        var inner = New("inner", outer.Transform, typeof(UIGraphicSwitchGroup));
        var nested = New("nested", inner.Transform, typeof(UIGraphicSwitch));
        string Members(SceneObject group) {
            var g = group.Get<UIGraphicSwitchGroup>()!;
            g.Refresh();
            return string.Join(' ', g.uiGraphicSwitches.Select(static s => s!.Name));
        }
        Assert.Equal(("plain", "nested"), (Members(outer), Members(inner)));
        // An active inner group keeps its members from the outer one. Once it is inactive the
        // outer group collects "nested" too, even below an inactive object, while the inner group
        // still finds its own.
        inner.Active = false;
        Assert.Equal(("plain nested", "nested"), (Members(outer), Members(inner)));
    }

    [Theory, InlineData(true), InlineData(false)]
    public void What_lights_up_under_the_pointer_is_dark_when_its_panel_opens_again(bool isFinger) {
        var panel = new SceneObject("panel", Mouse.NewCanvas().Transform);
        var face = Make(Text(("Scale", [new Vector2(1), new Vector2(2)]))).SceneObject;
        face.Transform.SetParent(panel.Transform);
        (face.Transform.Position, ((UIRect)face.Transform).Size) = (new(400, 300, 0), new(100, 50));
        var group = face.Add<UIGraphicSwitchGroup>();
        // Run after the element is on the object, since Refresh fills the list that the events
        // switch.
        group.Refresh();
        foreach (var (kind, index) in new[] { (PointerEventKind.Enter, 1), (PointerEventKind.Exit, 0) }) {
            var change = face.Add<UIGraphicSwitchEvent>();
            (change.type, change.target, change.index, change.group) = (kind, face, index, group);
            // Called once the fields are set, so that the event takes up its kind and target.
            change.Refresh();
        }
        var sizes = new List<float>();
        // The size is noted inside the click, while the face is still lit, and the panel closes
        // under the pointer, before any ordinary exit.
        face.Add<Button>().Clicked.Add(() => {
            sizes.Add(face.Transform.LocalScale.X);
            panel.Active = false;
        });
        if (isFinger) {
            // Touch and lift need a frame each, or the press would not be seen before it ends.
            SimulatedInput.Touch(0, 400, 300);
            App.RunFrames(1);
            SimulatedInput.Lift(0);
            App.RunFrames(1);
        } else Mouse.Click(400, 300);
        // Moved away while the panel is closed, so that reopening does not bring a new Enter that
        // would light the face rightly.
        Mouse.Move(10, 10);
        panel.Active = true;
        App.RunFrames(1);
        // The single "2" shows that the click came once and on a lit face; the 1 shows that
        // closing put it back to state 0.
        Assert.Equal(("2", 1f), (string.Join(' ', sizes), face.Transform.LocalScale.X));
    }
}
