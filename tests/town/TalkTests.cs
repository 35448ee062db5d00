using System.Diagnostics;
using Client.Net;
using Client.Scripts;
using Engine;
using Engine.Inputs;
using Engine.Scenes;
using Engine.UI;

namespace Client.Tests;

/// <summary>Players write to each other in the running game, with the keys.</summary>
public sealed class TalkTests : IDisposable {
    readonly GateProcess server = new("fisher 0 0 0 0 0");
    readonly Run run = new();

    public void Dispose() {
        run.Dispose();
        server.Dispose();
    }

    [Fact]
    public void What_was_said_is_there_after_a_restart_of_the_game_and_of_the_server() {
        ComeIn("Mira");
        Say("Good evening");
        Until("</color>  Good evening");
        Say("That is a barnacle");                      // without a click in between
        Until("it has a word that isn't said here");
        run.End();
        server.Quit();
        server.StartAgain();

        ComeIn("Jonas");
        Until("Mira</color>  Good evening");
        Click("Mira");                                  // whoever was heard can be answered alone
        Say("Only you read this");
        Until("Jonas</color>  Only you read this");
        LA_LuaManager.Instance.GetLuaGlobalEnv()!.DoString("""
            local talk = require 'talk'
            require('bay.chat').show('Ole', talk.player)
            talk.on.said { message_id = '1', sender_id = 'Ole', receive_id = 'Jonas', content = 'Wait for me' }
            talk.on.history('Ole', {}, talk.player)
            """);                                       // what was said earlier may be told later
        Assert.NotNull(Find(static l => l.Text.Contains("Wait for me")));
        run.End();

        ComeIn("Mira");
        Click("Jonas");                                 // he has written while she was away
        Until("Jonas</color>  Only you read this");

        server.Quit();                                  // while she plays, and for longer than the pause before she tries to come in again
        for (long start = Stopwatch.GetTimestamp(); Stopwatch.GetElapsedTime(start).TotalSeconds < 3;) App.RunFrames(1);
        server.StartAgain();
        static bool IsHeard() => Find(static l => l.Text.Contains("Mira</color>  I am still here")) != null;
        Waiting.Until(IsHeard, static () => {
            Say("I am still here");
            App.RunUntil(IsHeard, 1);
        }, "the chat is back");
        Assert.True(run.Errors.Count == 0, string.Join("\n", run.Errors));
    }

    void ComeIn(string name) {
        WorldServer.Player = name;
        run.Start();
        Waiting.Until(static () => Find(static l => l.Text == "×") != null, static () => {              // the title may still be on its way
            if (Find(static l => l.Text is "Go ashore" or "Go on" or "I agree" or "Read on" or "Close") is { } button) Click(button.Text); else Press(Key.T);
            App.RunFrames(10);
        });
        Until("The third plank is mended");             // she is in, and has read what was said
        Assert.Null(Find(static l => l.Text.Contains("Tea is on the stove")));          // by the keeper, who doesn't live here
    }

    static void Say(string text) {
        App.RunFrames(2);
        SimulatedInput.Type(text);
        App.RunFrames(2);
        Press(Key.Enter);
    }

    static void Until(string shown) => Assert.True(App.RunUntil(() => Find(l => l.Text.Contains(shown)) != null), $"nothing says \"{shown}\"");

    static Label? Find(Predicate<Label> fits) => Scene.FindAll<Label>().Find(label => label.SceneObject.ActiveInTree && fits(label));

    static void Click(string text) {
        Label? label = null;                            // a number of new letters may follow
        Assert.True(App.RunUntil(() => (label = Find(l => l.Text.StartsWith(text, StringComparison.Ordinal))) != null), $"nothing says \"{text}\"");
        var at = label!.Transform.ToWorld(new(label.Rect.Area.Centre, 0));
        SimulatedInput.Click(at.X, at.Y);
        App.RunFrames(5);
    }

    static void Press(Key key) {
        SimulatedInput.Press(key);
        App.RunFrames(2);
        SimulatedInput.Release(key);
        App.RunFrames(1);
    }
}
