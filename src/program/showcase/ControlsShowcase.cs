/*
 * Builds three panels: a page of settings, a table of controls in their states, and a list to
 * scroll. Settings and Chores also fill the fields that the rest works with, so OnStart calls them
 * before it hands Show to the finger as its script. OnUpdate only plays a download that never
 * ends. Nothing is saved: Apply and Cancel just write a line into answer.
 */
using System.Collections;
using System.Numerics;
using Engine;
using Engine.Assets;
using Engine.Maths;
using Engine.Scenes;
using Engine.UI;

namespace Client.Showcase;

/// <summary>Every control at work on a page of settings, and beside it in each of its states.</summary>
public sealed class ControlsShowcase : Component {
    static readonly string[] chores = [
        "Sweep the pier", "Fill the lamps", "Mend the green net", "Paint boat four", "Ring the fog bell", "Count the crates", "Feed the gulls? No.", "Oil the hinges", "Carry water up", "Hang up the lanterns",
        "修补渔网", "点亮灯笼", "清点货箱", "给船上漆", "喂猫", "Read the tide table", "Bake for the morning", "Lock the boathouse"
    ];

    /// <summary>
    /// Show picks one of the first three, so there must be at least that many.
    /// </summary>
    readonly List<Toggle> sizes = [];
    Slider download = null!, music = null!;
    DropDown language = null!;
    Button apply = null!;
    ScrollView list = null!;
    Label downloadText = null!, answer = null!;

    protected override void OnStart() {
        Settings(Pieces.Plate(Transform, Pieces.Ink, "Settings").Rect.At(64, 64, 864, 952));
        States(Pieces.Plate(Transform, Pieces.Ink, "States").Rect.At(960, 64, 896, 516));
        Chores(Pieces.Plate(Transform, Pieces.Ink, "Chores").Rect.At(960, 612, 896, 404));
        SceneObject.Add<Panels>();
        SceneObject.Add<GameSound>();
        SceneObject.Add<KeyboardFocus>();
        SceneObject.Add<DemoFinger>().Script = Show;
    }

    // What the finger shows while nobody is there.
    IEnumerator Show(DemoFinger finger) {
        // Positions are parts of the control's size. The drag starts at the handle, at 0.59 for a
        // value of 0.6, and ends on the other half, so the next round has somewhere to go back to.
        yield return finger.Drag(music.Rect(), new(music.Value * 0.9f + 0.05f, 0.5f), new(music.Value > 0.5f ? 0.2f : 0.8f, 0.5f), 0.9f);
        yield return finger.Tap(sizes[random.Next(3)].Rect(), 0.1f);
        yield return finger.Tap(language.Rect());
        // The tap before has opened the list, which hangs below the control, hence the negative
        // height. Entries are taken as 40 high and the control as 48: entry 0 is hit at about
        // -0.77, and each further one 40 / 48 lower. Only the first six of the nine languages are
        // picked.
        yield return finger.Tap(language.Rect(), 0.4f, -0.1f - (40 * random.Next(6) + 32) / 48f);
        yield return finger.Drag(list.Rect(), new(0.5f, 0.2f), new(0.5f, 0.8f), 0.25f);
        yield return Wait.RealSeconds(1.2f);
        // Brings back part of what the drag before has scrolled: 0.4 of the height against 0.6.
        yield return finger.Drag(list.Rect(), new(0.5f, 0.7f), new(0.5f, 0.3f), 0.5f);
        yield return finger.Tap(apply.Rect());
    }
    readonly Random random = new(3);

    protected override void OnUpdate() {
        // Runs from 0 to 1.1 in 13.2 seconds: 12 to fill the bar, then 1.2 in which the label says
        // that it is ready.
        float part = (float)(Time.SinceSceneLoad / 12 % 1.1);
        download.Value = part;
        downloadText.Text = part < 1 ? $"{(int)(part * 100)} %" : "Ready";
    }

    // ---- a page as a player knows it ----

    void Settings(UIRect panel) {
        Pieces.Text(panel, "Settings 设置", 44).Rect.At(40, 32, 600, 64);
        var rows = Pieces.Line(panel, true, 8);
        rows.Rect().At(40, 120, 784, 700);
        rows.ChildAlign = Align.UpperLeft;

        var name = Pieces.Control<InputField>(Row(rows, "Name 名字"));
        name.Text = "Anna 安娜";
        name.Limit = 16;
        language = Pieces.Control<DropDown>(Row(rows, "Language 语言"));
        language.SetOptions(["English", "简体中文", "繁體中文", "日本語", "한국어", "ไทย", "Deutsch", "Français", "Português"]);
        foreach (var (text, value) in (ReadOnlySpan<(string, float)>)[("Music 音乐", 0.6f), ("Sounds 声音", 0.85f)]) {
            var row = Row(rows, text);
            var slider = Pieces.Control<Slider>(row);
            var number = Pieces.Text(row, "", 20, Pieces.Quiet, TextAlign.Right | TextAlign.Middle);
            number.Rect.Size = new(72, 40);
            slider.Changed.Add(v => number.Text = $"{MathF.Round(v * 100)}");
            // Set after the handler is added, so that this first change fills in the number, which
            // was made empty.
            slider.Value = value;
            // Keeps the first slider, that of the music, which the finger drags later.
            music ??= slider;
        }
        var letters = Row(rows, "Text 文字");
        var group = letters.SceneObject.Add<ToggleGroup>();
        foreach (var (title, width) in (ReadOnlySpan<(string, float)>)[("Small", 112), ("Middle", 124), ("Large", 112)]) {
            var size = Pieces.Control<Toggle>(letters, title);
            size.Rect().Size = new(width, 40);
            (size.Group, size.IsOn) = (group, title == "Middle");
            sizes.Add(size);
        }
        Pieces.Control<Toggle>(Row(rows, "Hints 提示"), "Show what can be done nearby").Rect().Size = new(440, 40);
        var help = Row(rows, "Help 帮助");
        Pieces.Control<Toggle>(help, "Not on this device").Rect().Size = new(440, 40);
        // Turns off the whole row through the group on it; the toggle itself isn't touched.
        help.SceneObject.Add<UIGroup>().Interactable = false;
        // Taller than the other rows, so that the field of 128 fits in.
        var letter = Row(rows, "Letter 信", 136);
        var field = Pieces.Control<InputField>(letter);
        (field.MultiLine, field.Rect().Size, field.Label!.Align) = (true, new(504, 128), TextAlign.Left | TextAlign.Top);
        field.Text = "Dear harbour master,\nthe third lantern has gone out again. 第三盏灯又灭了。";
        var files = Row(rows, "Pictures 图片");
        // A progress bar is a slider made from another template; OnUpdate moves it.
        download = Pieces.Control<Slider>(files, template: "ProgressBar");
        download.Rect().Size = new(400, 16);
        downloadText = Pieces.Text(files, "", 20, Pieces.Quiet, TextAlign.Right | TextAlign.Middle);
        downloadText.Rect.Size = new(72, 40);

        answer = Pieces.Text(panel, "", 20, Pieces.Quiet);
        answer.Rect.At(40, 868, 360, 48);
        var cancel = Pieces.Control<Button>(panel, "Cancel 取消");
        cancel.Rect().At(424, 868, 192, 48);
        cancel.Clicked.Add(() => answer.Text = "Nothing was changed.");
        apply = Pieces.Control<Button>(panel, "<b>Apply 应用</b>");
        apply.Stress();
        apply.Rect().At(632, 868, 192, 48);
        // Reads the name and the language at the moment of the click. The value of the drop-down
        // is an index into its options.
        apply.Clicked.Add(() => answer.Text = $"{name.Text}, {language.Options[language.Value]}: done.");
    }

    /// <summary>
    /// Makes a row with its title and returns the place for the controls. Of the 784 in width, the
    /// title and one gap leave 536 for them.
    /// </summary>
    static Transform Row(LineLayout rows, string title, float height = 56) {
        var row = Pieces.Line(rows.Transform, false, 16);
        row.Rect().Size = new(784, height);
        var text = Pieces.Text(row.Transform, title);
        text.Rect.Size = new(232, 40);
        return row.Transform;
    }

    // ---- each control in each state ----

    static void States(UIRect panel) {
        string[] states = ["Normal", "Under the pointer", "Pressed", "Off"];
        // The columns are 212 wide, as in Add, so each heading stands over its state.
        for (int s = 0; s < states.Length; s++) Pieces.Text(panel, states[s], 16, Pieces.Quiet, TextAlign.Centre | TextAlign.Middle).Rect.At(24 + s * 212, 16, 212, 40);
        for (int s = 0; s < states.Length; s++) {
            Add<Button>(0, "Button");
            Add<Toggle>(1, "Toggle").IsOn = true;
            Add<Slider>(2).Value = 0.4f;
            Add<DropDown>(3);
            Add<InputField>(4).Text = "Text";
            var bar = Add<ScrollBar>(5);
            bar.Handle!.Fill();
            bar.Handle.SizeDelta = new(0, -8);
            (bar.Direction, bar.HandleSize, bar.Value) = (SlideDirection.LeftToRight, 0.3f, 0.5f);

            // Puts a control into the column of the current s and the given row: row 3 in column 2
            // lands at 460, 280. The caller sets the value afterwards, when the state is already
            // in place.
            T Add<T>(int row, string? text = null) where T : Selectable {
                var control = Pieces.Control<T>(panel, text);
                control.Rect().At(36 + s * 212, 64 + row * 72, 188, row == 5 ? 16 : 48);
                // Shown as if a pointer were there: the real one can't be everywhere.
                if (s is 1 or 2) control.OnPointerEnter(new() { PointerId = 30 });
                // Comes after the pointer has entered, with the same id, as a real press would.
                if (s == 2) control.OnPointerDown(new() { PointerId = 30, Position = new(-1000) });
                // Only the last column is off.
                control.Interactable = s != 3;
                return control;
            }
        }
    }

    // ---- something to scroll ----

    void Chores(UIRect panel) {
        Pieces.Text(panel, "Today in the harbour 今天的港口", 28).Rect.At(40, 20, 700, 48);
        // The lines go into the list's Content, not into the list itself. At 44 each, the 18 of
        // them need 792 where 288 can be seen, so there is something to scroll.
        list = Asset.BuiltIn<ObjectTemplate>("UI/ScrollView")!.Instantiate(panel).Get<ScrollView>()!;
        list.Rect().At(40, 84, 816, 288);
        foreach (string chore in chores) {
            var line = Pieces.Control<Toggle>(list.Content!, chore);
            line.Rect().Size = new(700, 44);
            // A mixture that stays the same from run to run: "Lock the boathouse" has 18
            // characters and starts ticked, "Sweep the pier" has 14 and doesn't.
            line.IsOn = chore.Length % 3 == 0;
        }
    }
}
