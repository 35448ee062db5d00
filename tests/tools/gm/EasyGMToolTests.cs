/*
 * Tests the command window without drawing it. The constructor opens it through GMCallback and
 * finds it in the scene; the tests then filter its groups, fit its rectangle to the screen and run
 * a command with typed values, whose log lines are collected in lines.
 */
using Client.Tools;
using Engine;
using Engine.Scenes;
using Engine.Tests;

namespace Client.Tests;

public sealed class EasyGMToolTests : EngineTest {
    readonly List<string> lines = [];
    readonly EasyGMTool tool;

    public EasyGMToolTests() {
        Log.Written += (text, _, kind) => lines.Add($"{kind} {text}");
        // Closing a window that was never opened must not create one.
        GMCallback.ShowEasyGM(false);
        Assert.Null(Scene.FindObject(nameof(EasyGMTool)));
        GMCallback.ShowEasyGM(true);
        App.RunFrames(1);
        tool = Scene.Find<EasyGMTool>()!;
    }

    [Fact]
    public void A_search_keeps_the_chosen_command_and_never_runs_another_one() {
        // The counts follow the commands that each class offers, so a new command changes them.
        Assert.Equal(["EasyGMTool 3", "GMCallback 5", "GMManager 1"], tool.Groups.Select(static group => $"{group.ClassName} {group.Commands.Count}"));
        tool.Select(1, tool.Groups[1].Commands.FindIndex(static command => command.Name == "内存-Lua"));
        tool.FilterCommands("内存");
        Assert.Equal("内存-Lua", tool.Selected?.Name);
        // The filter also matches class names and ignores case. The chosen command isn't among the
        // results, so the choice is dropped instead of passing to whatever now has its index.
        tool.FilterCommands("gmMANAGER");
        Assert.Null(tool.Selected);
        tool.FilterCommands("nobody is called so");
        Assert.Empty(tool.Groups);
        // Showing everything again doesn't bring the choice back.
        tool.FilterCommands("");
        Assert.Null(tool.Selected);
    }

    [Fact]
    public void A_window_dragged_to_the_lower_edge_can_still_be_used() {
        Screen.SetSize(1280, 720);
        // The window must end 20 above the lower edge, at 700. From y = 700 no height is left, so
        // it keeps 240 and moves up to 460.
        var window = EasyGMTool.Constrain(new(100, 700, 1024, 680));
        Assert.Equal((460, 240), (window.Y, window.Height));
        // From y = 200 there is room enough, so the place stays and the height shrinks to 700 -
        // 200 = 500.
        Assert.Equal((200, 500), (EasyGMTool.Constrain(new(100, 200, 1024, 680)).Y, EasyGMTool.Constrain(new(100, 200, 1024, 680)).Height));
        window = EasyGMTool.Constrain(new(192, 20, 1536, 1040));        // the game's own has become smaller
        Assert.Equal((0, 1280), (window.X, window.Width));
    }

    [Fact]
    public void Commands_get_their_values_and_a_mistake_is_told() {
        var test = tool.Groups[0].Commands.Find(static command => command.Name == "测试命令")!;
        test.ParameterValues[0] = true;
        EasyGMTool.SetTyped(test, 1, "hello");
        EasyGMTool.SetTyped(test, 2, "2");
        // "2a" is no whole number, so the 2 from before stays, and "hello" is logged twice.
        EasyGMTool.SetTyped(test, 2, "2a");
        EasyGMTool.SetTyped(test, 3, "1.");
        test.ParameterValues[4] = 1;
        lines.Clear();
        tool.ExecuteCommand(test);
        Assert.Equal(["Warning [1] hello", "Warning [2] hello", "Info 成功执行GM命令: EasyGMTool.测试命令"], lines);
        // Set directly, past the check in SetTyped, so the wrong type is met only on execution. It
        // ends as a logged error, not as an exception.
        test.ParameterValues[2] = "many";
        tool.ExecuteCommand(test);
        Assert.StartsWith("执行GM命令 EasyGMTool.测试命令 失败: ", TakeError());
    }
}
