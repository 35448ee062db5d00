/*
 * Tests the command board and its dialogs with templates built in code. Templates stands in for
 * the resource loader and hands out a prefab only on Deliver or DeliverAll, so a test decides what
 * happens before a panel has its objects. A panel is asked for with Init, gets m_Go on delivery
 * and is then worked through its buttons and fields. The panels are reached through Instance, so
 * the tests speak to the same object as the commands do.
 */
using Client.Tools;
using Engine;
using Engine.Scenes;
using Engine.Tests;
using Engine.UI;
using Vexmoor.Base;

namespace Client.Tests;

public sealed class PanelTests : EngineTest {
    readonly Templates templates = new();

    public PanelTests() {
        // The loader is shared by the whole program, so it is set before a panel asks for anything
        // and taken out again in Dispose.
        CoreSetting.m_kResourceLoader = templates;
        templates.Add("GMPanel.prefab", ("ImgBg", typeof(UIRect)), ("BtnClose", typeof(Button)), ("ImgBg/InputSearch", typeof(InputField)));
        templates.Add("UI_Sys_CommonButton.prefab", ("Button", typeof(Button)), ("Button/TmpText", typeof(Label)));
        templates.Add("GMSeniorButton.prefab", ("Button", typeof(Button)), ("Button/Text", typeof(Label)));
        templates.Add("GMSBItem.prefab", ("Label", typeof(Label)), ("InputField", typeof(InputField)), ("Dropdown", typeof(DropDown)));
        // Both dialogs use this path: one has a single Item to copy, the other has Item1 to Item7
        // ready.
        const string row = "Bg/Scroll View/Viewport/Content/Item";
        templates.Add("GMKeyAndValuePanel.prefab", ("Bg/BtnClose", typeof(Button)), ("Bg/BtnOk", typeof(Button)),
            (row + "/Name", typeof(Label)), (row + "/Value", typeof(InputField)));
        templates.Add("GMSendMessagePanel.prefab", [("Bg/BtnClose", typeof(Button)), .. Enumerable.Range(1, 7).SelectMany(i => new[] {
            ($"{row}{i}/TextAttr", typeof(Label)), ($"{row}{i}/KeyAttr", typeof(InputField)),
            ($"{row}{i}/ValueAttr", typeof(InputField)), ($"{row}{i}/BtnSend", typeof(Button))
        })]);
    }

    public override void Dispose() {
        CoreSetting.m_kResourceLoader = null;
        base.Dispose();
    }

    /// <summary>
    /// Works only after delivery, as m_Go is null until then; a wrong path fails at once.
    /// </summary>
    static T Below<T>(UIPrefab panel, string path) where T : Component => panel.m_Go!.Transform.Find(path)!.SceneObject.Get<T>()!;

    [Fact]
    public void Buttons_that_were_asked_for_before_the_board_is_there_come_with_it_and_once_each() {
        var pressed = new List<string>();
        // Nothing is loaded yet, so the board has to remember both buttons until its template
        // arrives.
        GMPanel.Instance.GenerateButton("Rain", () => pressed.Add("Rain"));
        GMPanel.Instance.GenerateSeniorButton("Speed", values => pressed.Add(string.Join(',', values)), [
            new(GMSeniorButton.ItemType.Label, ["Speed"]), new(GMSeniorButton.ItemType.InputField),
            new(GMSeniorButton.ItemType.DropDown, ["slow", "quick"]), new()
        ]);
        GMPanel.Instance.Init(null);
        GMPanel.Instance.Init(null);                    // a second command before the template is there
        // Delivers the board, while the templates of its buttons may still be on their way. The
        // second "Rain" below comes in that gap and must be dropped, not replace the first.
        templates.Deliver();
        var board = GMPanel.Instance;
        board.GenerateButton("Rain", () => pressed.Add("second"));
        templates.DeliverAll();
        Assert.Same(board, GMPanel.Instance);
        board.Show(null);

        // Child 0 of the background is the search field from the template, so the buttons are in
        // child 1.
        var row = board.m_Go!.Transform.Find("ImgBg")!.Child(1);
        Assert.Equal(2, row.ChildCount);
        row.Child(0).Find("Button")!.SceneObject.Get<Button>()!.Clicked.Raise();
        // Four items and the button are five cells of 180 with four gaps of 5: 920.
        Assert.Equal(5 * 180 + 4 * 5, ((UIRect)row.Child(1)).Size.X);
        // Items stand in the order of their list: 0 is the label, 1 the input field, 2 the
        // drop-down.
        row.Child(1).Child(1).Find("InputField")!.SceneObject.Get<InputField>()!.Text = "12";
        row.Child(1).Child(2).Find("Dropdown")!.SceneObject.Get<DropDown>()!.Value = 1;
        row.Child(1).Find("Button")!.SceneObject.Get<Button>()!.Clicked.Raise();
        // Only the input field and the drop-down give a value, the latter its index, so "12" and
        // "quick" arrive as "12,1".
        Assert.Equal(["Rain", "12,1"], pressed);

        // The search ignores case, and a blank one shows all buttons again.
        board.ShowButtonBySearch("RAI");
        Assert.Equal((true, false), (row.Child(0).SceneObject.Active, row.Child(1).SceneObject.Active));
        board.ShowButtonBySearch(" ");
        Assert.True(row.Child(1).SceneObject.Active);
    }

    [Fact]
    public void After_a_restart_of_the_scripts_the_board_is_theirs() {
        var pressed = new List<string>();
        void Fill(string who) {
            GMPanel.Instance.GenerateButton("Rain", () => pressed.Add(who));
            GMPanel.Instance.Init(() => GMPanel.Instance.Show(null));
            templates.DeliverAll();
        }
        Fill("old");
        // Without this the second "Rain" would count as a repeated one, and the button would still
        // call the old script.
        GMPanel.ForgetScripts();
        Fill("new");
        Assert.True(GMPanel.Instance.m_Go!.Active);
        GMPanel.Instance.m_Go.Transform.Find("ImgBg")!.Child(1).Child(0).Find("Button")!.SceneObject.Get<Button>()!.Clicked.Raise();
        Assert.Equal(["new"], pressed);
    }

    [Fact]
    public void Only_the_click_that_ends_a_drag_doesn_t_open_the_board() {
        GMPanel.Instance.Init(() => GMPanel.Instance.Show(null));
        templates.Deliver();
        // A click on BtnClose shows or hides the background, so the state of ground tells whether
        // the click counted.
        var (toggle, ground) = (Below<Button>(GMPanel.Instance, "BtnClose"), Below<UIRect>(GMPanel.Instance, "ImgBg").SceneObject);
        void Send(PointerEventKind kind) => Pointer.Send(toggle.SceneObject, kind, new());
        // The second drag ends elsewhere, without a click. The next press must forget it, or the
        // plain click after the loop would be swallowed too.
        foreach (bool endsOnIt in (bool[])[true, false]) {
            Send(PointerEventKind.Down);
            Send(PointerEventKind.Drag);
            if (endsOnIt) Send(PointerEventKind.Click);
            Assert.True(ground.Active);
        }
        Send(PointerEventKind.Down);
        Send(PointerEventKind.Click);
        Assert.False(ground.Active);
    }

    [Fact]
    public void A_dialog_keeps_what_was_typed_and_a_missing_template_opens_nothing() {
        Dictionary<string, string>? told = null;
        void Ask(params string[] names) => GMKeyAndValuePanel.Instance.Show(null, datas => told = datas, names);
        // The dialog is shown from the callback, because its rows can be made only once the
        // template is there.
        GMKeyAndValuePanel.Instance.Init(() => Ask("name", "id"));
        templates.Deliver();
        var rows = GMKeyAndValuePanel.Instance.m_Go!.Transform.Find("Bg/Scroll View/Viewport/Content")!;
        // Child 0 is the Item that the rows are copied from, so child 1 is the row for "name".
        rows.Child(1).SceneObject.GetBelow<InputField>(true)!.Text = "quay";
        // Asking for "name" alone adds no second row and clears nothing: the typed text stays, and
        // "id" is still handed over, empty.
        Ask("name");
        Below<Button>(GMKeyAndValuePanel.Instance, "Bg/BtnOk").Clicked.Raise();
        Assert.Equal(new() { ["name"] = "quay", ["id"] = "" }, told);
        // Three children are the Item and two rows; the confirmed dialog is closed.
        Assert.Equal((3, false), (rows.ChildCount, GMKeyAndValuePanel.Instance.m_Go.Active));

        // No template was added for this panel, so the delivery fails with a logged error.
        GMCallback.ShowLogPanel();
        templates.Deliver();
        Assert.Contains("consolepanel.prefab", TakeError());
        Assert.False(ConsolePanel.IsOpen());
    }

    [Fact]
    public void Sent_messages_are_there_the_next_time() {
        (string, string)? sent = null;
        GMSendMessagePanel.Instance.Init(() => GMSendMessagePanel.Instance.Show(null, (key, value) => sent = (key, value)));
        templates.Deliver();
        const string row = "Bg/Scroll View/Viewport/Content/Item3/";
        Below<InputField>(GMSendMessagePanel.Instance, row + "KeyAttr").Text = "A";
        Below<InputField>(GMSendMessagePanel.Instance, row + "ValueAttr").Text = "B";
        Below<Button>(GMSendMessagePanel.Instance, row + "BtnSend").Clicked.Raise();
        Assert.Equal(("A", "B"), sent);

        // Destroying the object forces a new one from the template, whose fields are empty; the
        // "A" can come only from what was stored on sending.
        GMSendMessagePanel.Instance.m_Go!.DestroyNow();             // the next run
        GMSendMessagePanel.Instance.Init(null);
        templates.Deliver();
        Assert.Equal("A", Below<InputField>(GMSendMessagePanel.Instance, row + "KeyAttr").Text);
        // Index 2 is the third row. Its field shows the stored text while its entry in keys is
        // empty.
        Assert.Equal("", GMSendMessagePanel.Instance.keys[2]);
    }
}
