using System.Numerics;
using Client.Game;
using Client.Navigation;
using Client.Scripts;
using Client.UI;
using Engine;
using Engine.Assets;
using Engine.Graphics;
using Engine.Inputs;
using Engine.Maths;
using Engine.Scenes;
using Engine.UI;

namespace Client;

/// <summary>
/// Plays the whole evening from the title to the feast as a player would, with keys and clicks,
/// and keeps pictures of the way; with fingers its first minute.
/// </summary>
sealed class Tour(string folder) {
    const float Stride = 1 / 20f; // seconds of a frame while she is only on her way
    const int MostSteps = 500;
    const int MostRings = 4; // round a place that words mean, two metres apart

    /// <summary>What people say about what they miss, and the place that somebody would think of who knows the bay and not the thing's place.</summary>
    static readonly Dictionary<string, (string Says, Vector3 Means)> hints = new() {
        ["angler"] = ("By the bell", new(-2.8f, 1.3f, 5.2f)),
        ["neighbour"] = ("up there", new(-14, 8.8f, 34)),
        ["porter"] = ("Half way up", new(2, 4.9f, 11.3f)),
        ["sailor"] = ("Where the quay ends", new(17, 1.3f, 6)),
        ["miller"] = ("The edge of the terrace", new(9.4f, 2, 5)),
        ["lamplighter"] = ("Up the long stairs", new(2, 8.8f, 25.5f)),
        ["child"] = ("Under the bridge", new(25.5f, 1, 33)),
        ["fisher"] = ("The boat is upside down", new(-440, 2, -3)),
        ["friend"] = ("At the water's edge", new(-424, 0.5f, -5)),
        ["keeper"] = ("Behind the mill", new(91, 76, 331)),
        ["watchman"] = ("By the tower", new(-318, 87, 504)),
        ["gardener"] = ("By the steps of the shrine", new(622, 52, -171)),
    };

    /// <summary>Who else in town misses something.</summary>
    static readonly string[] others = [
        "neighbour", "fisher", "keeper", "child", "sailor", "lamplighter", "porter", "friend", "gardener", "watchman"
    ];

    public void Play() {
        Directory.CreateDirectory(folder);
        LookAway();
        Asset.BuiltIn<ShaderVariants>("Shader/Title")?.Expect().Finish();       // the small pictures before the real ones are drawn with others
        App.RunFrames(90);
        Keep("title");
        if (App.Device.IsPhone) Click("Go ashore");
        else {
            Settings.SetInt("arrived", 0);
            Press(Key.Enter);
            App.RunFrames(240);
            Keep("arrival");
            Press(Key.Escape);
        }
        App.RunFrames(150);
        Keep("pier");
        if (Gpu.LateShaders.Count > 0)
            Log.Error($"Title.json among the built-in shaders lacks what the first minute is drawn with: {string.Join("; ", Gpu.LateShaders)}");
        if (App.Device.IsPhone) PlayWithFingers();
        else PlayWithKeys();
    }

    // The thumb leads, another finger looks round, and a third one jumps.
    void PlayWithFingers() {
        var stick = Scene.Find<Joystick>();
        if (stick == null) { Log.Error("There is no stick on the screen"); return; }
        var rest = stick.Pad!.Position.AsVector2();
        float reach = Screen.Height / 10f;
        SimulatedInput.Touch(0, rest.X, rest.Y);
        App.RunFrames(2);
        SimulatedInput.Touch(0, rest.X, rest.Y + reach);
        App.RunFrames(100);
        for (int i = 0; i < 30; i++) {
            SimulatedInput.Touch(1, Screen.Width * (0.8f - i * 0.005f), Screen.Height * 0.6f);
            App.RunFrames(1);
        }
        SimulatedInput.Lift(1);
        if (PlaceOf("Jump") is { } jump) SimulatedInput.Touch(1, jump.X, jump.Y);
        App.RunFrames(14);
        Keep("fingers");
        SimulatedInput.Lift(1);
        SimulatedInput.Lift(0);
        App.RunFrames(30);
        OpenMenu();
        Keep("menu");
        Click("Bag");
        App.RunFrames(20);
        Keep("bag");
        Click("×");
        App.RunFrames(5);
        OpenMenu();
        Click("Leave");
        End();
    }

    void PlayWithKeys() {
        Face(250);
        SimulatedInput.MoveMouse(Screen.Width * 0.59f, Screen.Height * 0.35f);         // the water beside the boat
        SimulatedInput.Press(Key.Q);
        App.RunFrames(45);                              // until the lesson that fits has come
        Keep("aim");
        SimulatedInput.Release(Key.Q);
        App.RunFrames(5);
        SimulatedInput.MoveMouse(0, 0);
        OpenWindows();
        OpenKeys();

        // A jump off the pier ends where she stood.
        Hold(20, Key.A, Key.Space);
        Hold(50, Key.A);
        App.RunFrames(85);
        if (Scene.FindObject("Hero")!.Transform.Position.Y < 1) Log.Error("Nobody helps her out of the sea");

        Listen();
        LookRound();
        BringBack();
        Celebrate();
    }

    /// <summary>Everybody in town says what he misses.</summary>
    void Listen() {
        Greet("angler", "asked");
        App.RunFrames(50);                              // until the camera has come round them
        Keep("greeting");
        foreach (string who in others) Greet(who, "asked");
        GoTo(static () => new(2, 4.9f, 11.3f), 1);       // the middle of the town
        OpenOverStill(static () => Press(Key.M));
        Keep("map");
        Press(Key.M);
        GoShopping();
    }

    /// <summary>From the pier the sign over the fish leads her to them, unless somebody walks before it just then. The menu opens the shop, too.</summary>
    void GoShopping() {
        for (int tries = 0; tries < 5 && !IsOpen("shop"); tries++) {
            GoTo(static () => new(2, 1.33f, -6), 0.6f);
            Face(0);
            var sign = Camera.Main!.WorldToScreen(new(8.15f, 3.52f, 0.9f));
            SimulatedInput.Click(sign.X, sign.Y);
            for (int i = 0; i < 200 && !IsOpen("shop"); i++) App.RunFrames(1, Stride);
        }
        SimulatedInput.MoveMouse(0, 0);
        if (!IsOpen("shop")) { Log.Error("The sign over the fish leads nowhere"); return; }
        Press(Key.Escape);
        GoTo(static () => new(2, 1.33f, -6), 0.6f);         // from where one sees the quay, and the fish
        Face(24);
        OpenMenu();
        Click("Shop");
        KeepWindow("shop", "shop");
    }

    static bool IsOpen(string window) => Scene.FindAll<UIWindow>().Exists(one => one.kUIName == window);

    void KeepWindow(string name, string window) {
        if (!IsOpen(window)) { Log.Error($"There is no window for the picture of the {name}"); return; }
        App.RunFrames(120);                             // until the view has made room for her
        Keep(name);
        Press(Key.Escape);
    }

    /// <summary>What lies in town, and at each place out on the coast.</summary>
    void LookRound() {
        GoTo(static () => Scene.FindObject("Lighthouse")!.Transform.ToWorld(new(0, 0.4f, -4.5f)), 0.7f);
        Face(80);                                       // the drawers beside her
        Press(Key.E);
        KeepWindow("shells", "bag");
        foreach (string who in (ReadOnlySpan<string>)["child", "lamplighter", "neighbour", "porter", "sailor", "miller", "angler"]) PickUp(who);

        GoTo(static () => new(2.9f, 1.35f, -7), 0.5f);
        Ride("cove", TakeBoat);
        PickUp("friend");
        App.RunFrames(50);                              // until one sees her face, and what she holds up
        Keep("found");
        PickUp("fisher");
        App.RunFrames(100, Stride);                     // until nobody tells her any more what she has
        Travel("Mill on the hill", "mill");
        Press(Key.J);
        KeepWindow("quests", "tasks");
        OpenMenu();
        Keep("menu");
        Press(Key.Escape);
        Greet("miller", "lit");                         // she gets what she hasn't asked for yet
        App.RunFrames(50);
        Keep("lantern");
        PickUp("keeper");
        Travel("Tower in the woods", "tower");
        PickUp("watchman");
        Travel("Shrine on the headland", "shrine");
        PickUp("gardener");
        GoTo(static () => new(621, 52, -173), 0.6f);
        Face(178);                                      // the shrine, and no tree before it
        Press(Key.I);
        Click("All");
        App.RunFrames(180);                             // until nobody tells her any more what she has
        KeepWindow("bag", "bag");
        Travel("Lantern Bay", "town", keeps: false);
        GoTo(static () => new(15.6f, 1.3f, 1.8f), 0.6f);
        Face(290);                                      // along the quay, where the sun goes down
        Keep("town");
        GoTo(static () => new(2, 1.33f, -9), 0.6f);
    }

    /// <summary>After a pause at the title, in another language and at another hour, everything is as it was.</summary>
    void BringBack() {
        OpenMenu();
        Click("Settings");
        App.RunFrames(15);
        Click("English");
        App.RunFrames(15);
        Click("简体中文");
        App.RunFrames(15);
        Keep("settings");
        ChooseTime("自然流逝", "清晨");
        Click("回到标题");
        App.RunFrames(60);                              // until the picture is dark, and the scripts end
        if (!App.RunUntil(() => GameMain.Instance is { IsShown: true }, 60)) Log.Error("The game did not come back after a restart");
        App.RunFrames(60);
        if (!Is("math.abs(require('bay.day').hour - 6.3) < 0.1")) Log.Error("The morning that was chosen is over after a restart");
        Keep("again");
        Click("继续");                                  // not "上岸": she has been there
        App.RunFrames(60);
        OpenMenu();
        Click("设置");
        App.RunFrames(15);
        ChooseTime("清晨", "夜晚");                     // lanterns are the brightest then
        Press(Key.Escape);

        Greet("angler", "lit");
        App.RunFrames(50);
        Keep("thanks");
        foreach (string who in others) Greet(who, "lit");
        static bool IsSeen() => Is("require('bay.eye').isGazing() and require('bay.arrival').veil == 0");
        if (!App.RunUntil(IsSeen, 20)) Log.Error("All lanterns burn, and nobody sees them from the water");
        App.RunFrames(60);
        Keep("lights");
    }

    static void ChooseTime(string from, string to) {
        Click(from);
        App.RunFrames(15);
        Click(to);
        App.RunFrames(15);
        Click("返回");
        App.RunFrames(15);
    }

    void Celebrate() {
        GoTo(static () => new(2, 1.33f, -13), 0.6f);
        Face(-44);
        OpenMenu();
        Click("历书");
        App.RunFrames(20);
        Click("星空");
        KeepWindow("almanac", "almanac");
        GoTo(static () => new(2.4f, 1.33f, -22.4f), 0.6f);
        Ride("feast", TakeBoat, keeps: false);
        App.RunFrames(50, Stride);                      // before lanterns rise, which hide those behind them
        Keep("stage");
        App.RunFrames(270, Stride);
        Keep("feast");
        Press(Key.Escape);
        App.RunFrames(60);
        OpenMenu();
        Click("离开");
        End();
    }

    // She looks at the boat: else the key is for whoever stands beside her, or for the talk with him until she looks elsewhere.
    static void TakeBoat() {
        string[] boats = ["Boat 1", "Boat 2", "Boat 3"];
        SimulatedInput.MoveMouse(0, 0);
        for (int tries = 0; tries < 12; tries++) {
            var hero = Scene.FindObject("Hero")!.Transform.Position;
            var way = boats.Select(boat => Scene.FindObject(boat)!.Transform.Position - hero).MinBy(static way => way.Length());
            Face(float.RadiansToDegrees(MathF.Atan2(way.X, way.Z)) + (tries % 2 == 0 ? 0 : 25));
            App.RunFrames(20, Stride);
            OpenOverStill(static () => Press(Key.E));   // one sees where it goes
            if (Is("require('bay.coast').isAway()")) return;
        }
    }

    // ---- what a player does all evening ----

    void Greet(string who, string deed) {
        for (int tries = 0; tries < 12 && !Is($"require('bay.deeds').get '{deed} {who}' > 0"); tries++) {
            Vector3 Where() => Place($"require('bay.evening').places.{who} or require('bay.folk').of.{who}.lastSeen[1]");
            SimulatedInput.MoveMouse(0, 0);             // the key is for whatever it points at
            GoTo(Where, 1.1f);
            Press(Key.E);
            App.RunFrames(8);
            if (Is($"require('bay.deeds').get '{deed} {who}' > 0")) return;
            LeaveOther();
            App.RunFrames(40, Stride);          // or somebody, who walks on
        }
        if (!Is($"require('bay.deeds').get '{deed} {who}' > 0")) Log.Error($"The {who} was greeted in vain, and isn't \"{deed}\"");
    }

    /// <summary>Looks where the words lead, in growing rings, until the screen says that something can be taken.</summary>
    static void PickUp(string who) {
        var (says, means) = hints[who];
        if (!Is($"require('bay.folk').of.{who}.waits[1]:find([[{says}]], 1, true) ~= nil"))
            Log.Error($"The {who} no longer says \"{says}\": where do the words lead now?");
        string has = $"require('bay.bag').count(require('bay.folk').of.{who}.wants) > 0";
        // She may have come by it before; and where people stand in the way she looks once more.
        for (int ring = 0; ring <= 2 * MostRings + 1 && !Is(has); ring++)
            for (int i = 0, far = ring % (MostRings + 1), all = Math.Max(1, far * 5); i < all && !Is(has); i++) {
                WalkTo(means + 2 * far * new Vector3(MathF.Sin(i * MathF.Tau / all), 0, MathF.Cos(i * MathF.Tau / all)), CanTake);
                Is("require('bay.ways').stop()");
                App.RunFrames(6, Stride);
                if (!CanTake()) continue;               // or somebody has come by who would be greeted
                Press(Key.E);
                App.RunFrames(8);
                if (!Is(has)) LeaveOther();
            }
        if (!Is(has)) Log.Error($"Where the {who}'s words lead, nothing can be picked up");
    }

    // Something else was nearer, such as the mirror.
    static void LeaveOther() { if (Is("require('bay.windows').top() ~= nil")) Press(Key.Escape); }

    // With the key before it: else it says what a click would do.
    static bool CanTake() =>
        Scene.FindAll<Label>().Exists(static l => l.Text == "<b>E</b>  Pick it up" && l.SceneObject.ActiveInTree && IsOnScreen(l));

    static bool IsOnScreen(Label label) =>
        new Rect(0, 0, Screen.Width, Screen.Height).Contains(label.Transform.ToWorld(new(label.Rect.Area.Centre, 0)).AsVector2());

    /// <summary>As a click leads her there, or as near as one gets; no farther than she needs.</summary>
    static void WalkTo(Vector3 place, Func<bool> isEnough) {
        Is(FormattableString.Invariant($"require('bay.ways').go(Vector3({place.X}, {place.Y}, {place.Z}))"));
        SimulatedInput.Press(Key.LeftShift);
        for (int i = 0; i < MostSteps && !isEnough() && !Is("#require('bay.ways').points() == 0"); i++) App.RunFrames(2, Stride);
        SimulatedInput.Release(Key.LeftShift);
    }

    static bool Is(string condition) => Ask(condition) is [true, ..];

    static Vector3 Place(string what) {
        if (Ask($"(function() local at = {what} return ('%f %f %f'):format(at.x, at.y, at.z) end)()") is not [string text, ..]) return default;
        var numbers = text.Split(' ').Select(static n => float.Parse(n, System.Globalization.CultureInfo.InvariantCulture)).ToArray();
        return numbers is [var x, var y, var z] ? new(x, y, z) : default;
    }

    static object?[]? Ask(string question) => LA_LuaManager.Instance.GetLuaGlobalEnv()!.DoString("return " + question);

    /// <summary>In a hurry, as a click on the map leads her, until she is so near.</summary>
    static void GoTo(Func<Vector3> place, float near) {
        var hero = Scene.FindObject("Hero")!.Transform;
        SimulatedInput.Press(Key.LeftShift);
        int frames = 0;
        for (; frames < MostSteps; frames++) {
            var to = place();
            if (Vector2.Distance(Flat(to), Flat(hero.Position)) < near && MathF.Abs(to.Y - hero.Position.Y) < 2.5f) break;
            // Whom she looks for may walk on. Told too often, she has no time to go round who stands in her way.
            bool isTold = frames % 60 == 0 || frames % 5 == 0 && Is("#require('bay.ways').points() == 0");
            if (isTold) Is(FormattableString.Invariant($"require('bay.ways').go(Vector3({to.X}, {to.Y}, {to.Z}))"));
            App.RunFrames(1, Stride);
        }
        SimulatedInput.Release(Key.LeftShift);
        Is("require('bay.ways').stop()");
        App.RunFrames(6, Stride);
        if (frames == MostSteps) Log.Error($"She never came to {place()}, and stands at {hero.Position}");
    }

    static Vector2 Flat(Vector3 v) => new(v.X, v.Z);

    /// <summary>Turns the view with the arrow keys; at 0 it is that from the pier to the town.</summary>
    static void Face(float yaw) {
        for (int i = 0; i < MostSteps; i++) {
            float off = MathF.IEEERemainder(yaw - Place("{ x = require('bay.eye').yaw, y = 0, z = 0 }").X, 360);
            if (MathF.Abs(off) < 4) {
                App.RunFrames(60);                      // until it has come to rest
                return;
            }
            Hold(1, off > 0 ? Key.Right : Key.Left);
        }
        Log.Error($"The arrow keys don't turn the view to {yaw} degrees");
    }

    /// <summary>The bag, and the others from the bar, one beside the other, until Escape has closed them all.</summary>
    static void OpenWindows() {
        Press(Key.I);
        foreach (var (says, name) in (ReadOnlySpan<(string, string)>)[("Quests", "tasks"), ("Shop", "shop"), ("Almanac", "almanac")]) {
            App.RunFrames(20);
            Click(says);
            if (!IsOpen(name)) Log.Error($"\"{says}\" in the bar opens nothing");
        }
        for (int i = 0; i < 5 && Scene.FindAll<UIWindow>().Count > 0; i++) Press(Key.Escape);
        if (Scene.FindAll<UIWindow>().Count > 0) Log.Error("Escape didn't close all the windows");
        App.RunFrames(60);
    }

    void OpenKeys() {
        OpenMenu();
        Click("Settings");
        App.RunFrames(15);
        Click("Keys");
        App.RunFrames(15);
        Keep("keys");
        foreach (string first in (ReadOnlySpan<string>)["Sound", "Go on"]) {        // one page back each time
            Press(Key.Escape);
            App.RunFrames(15);
            PlaceOf(first);
        }
        Press(Key.Escape);
        App.RunFrames(15);
    }

    /// <summary>To another place of the coast, by the menu.</summary>
    void Travel(string place, string name, bool keeps = true) {
        OpenMenu();
        Click("Travel");
        App.RunFrames(20);
        Ride(name, () => Click(place), keeps);
    }

    /// <summary>Where she gets out all of it must be there when the picture comes back.</summary>
    void Ride(string name, Action setOut, bool keeps = true) {
        var before = Scene.FindObject("Hero")!.Transform.Position;
        setOut();
        SimulatedInput.MoveMouse(0, 0);                 // from the menu: it would point at something in the picture
        if (!App.RunUntil(() => Vector3.Distance(before, Scene.FindObject("Hero")!.Transform.Position) > 50, 60)) Log.Error($"She never came to {name}");
        if (!App.RunUntil(static () => Is("not require('bay.coast').isAway()"), 60)) Log.Error($"The picture of {name} never came back");
        App.RunFrames(30);
        if (keeps) Keep(name);
    }

    static void OpenMenu() {
        if (!App.Device.IsPhone && Is("require('bay.eye').looksOn")) Press(Key.Escape);          // that ends a talk first
        OpenOverStill(static () => { if (App.Device.IsPhone) Click("Menu"); else Press(Key.Escape); });
    }

    /// <summary>Menu and map lie over a still of the game, so that has to be drawn.</summary>
    static void OpenOverStill(Action open) {
        if (Gpu.IsPresent) Gpu.DrawsFrames = true;
        open();
        App.RunFrames(4);
        if (Gpu.IsPresent) Gpu.DrawsFrames = false;
        App.RunFrames(12);
    }

    static void End() {
        App.RunFrames(5);
        if (Scene.All.Count > 0) Log.Error("The game did not end when it was told to");
    }

    void Keep(string name) {
        if (!App.IsStarted) throw new OperationCanceledException("There is no picture of a game that has ended");
        if (!Gpu.IsPresent) return;                     // nothing is drawn; the way is the same
        var pipeline = RenderPipeline.Current;
        float scale = pipeline.Scale;
        (Gpu.DrawsFrames, pipeline.Scale) = (true, 0.1f);
        App.RunFrames(1);                               // a small one brings what has changed meanwhile to the graphics card
        (Gpu.SaveWork, pipeline.Scale) = (false, scale);
        App.RunFrames(1);
        PictureFile.Save(Path.Combine(folder, name + ".png"));
        LookAway();
    }

    /// <summary>Between pictures the world goes on, and isn't drawn.</summary>
    static void LookAway() {
        if (Gpu.IsPresent) (Gpu.SaveWork, Gpu.DrawsFrames) = (true, false);
    }

    static void Press(Key key) => Hold(2, key);

    static void Hold(int frames, params ReadOnlySpan<Key> keys) {
        foreach (var key in keys) SimulatedInput.Press(key);
        App.RunFrames(frames);
        foreach (var key in keys) SimulatedInput.Release(key);
        App.RunFrames(1);
    }

    /// <summary>Clicks what shows a text.</summary>
    static void Click(string text) {
        if (PlaceOf(text) is not { } at) return;
        SimulatedInput.Click(at.X, at.Y);
        App.RunFrames(3);
    }

    /// <summary>Where one of these texts stands on the screen.</summary>
    public static Vector2? PlaceOf(params string[] texts) {
        var label = Scene.FindAll<Label>().Find(l => texts.Contains(l.Text));
        if (label == null) { Log.Error($"Nothing on the screen says \"{texts[0]}\""); return null; }
        return label.Transform.ToWorld(new(label.Rect.Area.Centre, 0)).AsVector2();
    }
}
