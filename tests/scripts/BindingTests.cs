/*
 * Runs short Lua scripts against the engine and checks what crosses between script and host:
 * values, scene objects, callbacks, error messages, time and memory limits, and the freeing of
 * objects held on both sides. Scripts go through Run, which hands back their results as an array;
 * First takes the leading result and Error the message of the exception. Globals live in the one
 * environment of the test instance, so a later Run sees what an earlier one set, while Lua locals
 * end with their chunk. Tests of the time limit set Patience, then call Tick, then start the
 * script.
 */
using System.Numerics;
using Client.Game;
using Client.Scripts;
using Engine;
using Engine.Maths;
using Engine.Scenes;
using Engine.Tests;

namespace Client.Tests.Lua;

/// <summary>
/// xUnit makes a new instance for each fact and each row of a theory. A closed state, a lowered
/// limit or a global left in env by one case therefore can't reach the next.
/// </summary>
public class BindingTests : EngineTest {
    readonly LuaEnv env = new();

    /// <summary>
    /// Field initialisers run before the constructor body, so env has its state by now. The object
    /// is made only for what its constructor does with that state; no reference to it is kept here.
    /// </summary>
    public BindingTests() => _ = new LA_CustomPInvokeCalls(env.State);

    public override void Dispose() {
        // The environment closes before the engine fixture is taken down. Two tests have already
        // disposed env when this runs, so LuaEnv has to accept a second Dispose.
        env.Dispose();
        base.Dispose();
    }

    /// <summary>
    /// The chunk name is where "test.lua:2:" in the expected messages comes from. Lines count from
    /// the first line of the string; in a raw literal that is the line after the opening quotes.
    /// </summary>
    object?[] Run(string code) => env.DoString(code, "test.lua");

    /// <summary>
    /// The cast unboxes, so T must be the exact type the value arrives as: a small Lua integer
    /// comes as int and a Lua float as double. Asking for a long where an int came back would
    /// throw.
    /// </summary>
    T First<T>(string code) => (T)Run(code)[0]!;

    /// <summary>
    /// Assert.Throws wants exactly LuaException, so a script that ends normally, or another kind of
    /// exception, fails the test here. Tests that need InnerException or LuaStack catch the
    /// exception themselves.
    /// </summary>
    string Error(string code) => Assert.Throws<LuaException>(() => Run(code)).Message;

    [Fact]
    public void Values_keep_what_they_are() {
        // In Lua 2^40 is a float, and "|0" turns it into the integer 1099511627776, which is too
        // large for an int and must arrive as a long. The text holds a letter outside ASCII and a
        // zero byte, so neither a wrong encoding nor a stop at the zero goes unnoticed.
        var back = Run("return 1, 2^40|0, 0.5, 'ä\\0b', true, nil, Vector3(1, 2, 3)");
        Assert.Equal([1, 1L << 40, 0.5, "ä\0b", true, null, new Vector3(1, 2, 3)], back);
        env.Global.Set("f", Run("return function(...) return ... end")[0]);
        // The way in and out again. Lua has one float type of double width, so 1.5f returns as the
        // double 1.5. The Vector3 returns as a Vector3, but the Colour returns as a table with its
        // parts by name, which is why the last element is checked apart from the other five.
        object?[] there = [long.MinValue, 1.5f, "x", false, new Vector3(4, 5, 6), new Colour(1, 0.5f, 0)];
        var returned = env.Global.Get<LuaFunction>("f")!.Call(there);
        Assert.Equal([long.MinValue, 1.5, "x", false, new Vector3(4, 5, 6)], returned[..5]);
        Assert.Equal(0.5, ((LuaTable)returned[5]!).Get<double>("g"));
    }

    /// <summary>
    /// Lua lets a table be read with nil or NaN as the key and gives nil, but raises an error when
    /// something is stored under them. A lookup that remembers its answers by key must let these
    /// two pass without storing them.
    /// </summary>
    [Fact]
    public void Whoever_asks_for_no_member_gets_none() => Assert.Equal([null, null], Run("return SceneObject('a')[nil], Time[0 / 0]"));

    [Fact]
    public void Scripts_write_what_a_game_maker_would() {
        // Some numbers traced: the box ends at (1, 2, 3) + (0, 1, 0) * 2 = (1, 4, 3). The lid is
        // made below it and keeps its place when its parent is taken away, so lifting it by 3
        // gives y = 7. Setting xMax to 9 leaves x at 1 and makes the width 8. RandomSource.range
        // goes by the kind of number: 0 and 5 are integers and give a whole number, 0.0 and 1.0
        // are floats and give a fraction.
        Run("""
            box = SceneObject("box")
            box.transform.position = {1, 2, 3}
            box.transform.position = box.transform.position + Vector3(0, 1, 0) * 2
            child = SceneObject("lid", box.transform)
            child.transform:setParent(nil)
            child.layer = 4
            assert(child.transform.parent == nil and box.transform.childCount == 0)
            assert(box.transform == box.transform and box ~= child)
            assert(Scene.active.rootCount == 2 and Time.frame >= 0)
            assert(Colour("#ff0000").r == 1 and Colour.parse("#00ff00") == Colour(0, 1, 0))
            assert(Rect(1, 2, 3, 4).xMax == 4 and Rect(0, 0, 2, 2):contains({1, 1}))
            local r = Rect(1, 2, 3, 4); r.xMax = 9; assert(r.width == 8)
            assert(tostring(box) == "box (SceneObject)")
            local sparks = SceneObject("sparks"):add(ParticleEmitter)
            sparks.rate, sparks.lifetime, sparks.colourOverLife = 5, {1, 2}, Gradient(GradientKey(0, "#ff0000"), GradientKey(1, "#0000ff"))
            sparks:simulate(1)
            assert(sparks.count > 0 and sparks.colourOverLife:at(0.5) == Colour(0.5, 0, 0.5))
            local point = PathPoint({1, 2, 3}, 4)
            assert(point.position.y == 2 and point.roll == 4 and PathPoint { roll = 5 }.roll == 5)
            sparks.sceneObject:destroyNow()
            function SceneObject:lift(by) self.transform.position = self.transform.position + Vector3(0, by, 0) end
            child:lift(3)
            local chance = RandomSource(1)
            assert(chance:range(0, 5) % 1 == 0 and chance:range(0.0, 1.0) % 1 > 0)
            assert(not EngineExtension.Raycast(Ray({0, 0, 0}, {0, 1, 0}), 5, 2 ^ 3))
            local names = {}
            for name in pairs(Transform) do names[name] = true end
            assert(names.position and names.childCount and names.lookAt and child.transform.position.y == 7)
            """);
        // Looking the objects up from the host shows that the scripts wrote to the engine's own
        // objects and not to copies on the Lua side.
        var box = Scene.FindObject("box")!;
        Assert.Equal(new Vector3(1, 4, 3), box.Transform.Position);
        Assert.Equal(4, Scene.FindObject("lid")!.Layer);
        // Objects know what their class has.
        Assert.Equal([true], Run("local eye = SceneObject('eye') eye.tag = 'MainCamera' local camera = eye:add(Camera) return camera.main == camera"));
    }

    [Fact]
    public void Scripts_drop_a_ball_and_find_their_way() {
        // The ground is 1 high round the origin, so its top is at 0.5, and a ball of radius 0.25
        // comes to rest at 0.75. A ray from y = 9 meets the top of the ball at 1, a distance of 8;
        // the ground would be 8.5 away, so the bound of 8.1 tells them apart. The script builds no
        // navigation surface, hence PathStatus.none.
        Run("""
            local ground = SceneObject("ground"):add(BoxCollider)
            ground.size = {20, 1, 20}
            local ball = SceneObject("ball")
            ball.transform.position = {0, 5, 0}
            ball:add(SphereCollider).radius = 0.25
            local body = ball:add(RigidBody)
            body.mass, body.frozen = 3, BodyAxes.moveX | BodyAxes.turns
            for _ = 1, 100 do Physics.step(0.02) end
            assert(math.abs(ball.transform.position.y - 0.75) < 0.02)
            local hit = Physics.hit(Ray(Vector3(0, 9, 0), Vector3(0, -1, 0)))
            assert(hit.collider.sceneObject == ball and hit.distance < 8.1)
            assert(#Physics.overlap(Probe.sphere(1), Vector3(0, 0.75, 0)) == 2)
            assert(#Physics.sweepAll(Probe.box({0.5, 0.5, 0.5}), Ray(Vector3(0, 9, 0), Vector3(0, -1, 0)), 20) == 2)
            assert(NavigationSurface.findPath(Vector3(), Vector3(1, 0, 0), {}) == PathStatus.none)
            """);
    }

    [Fact]
    public void A_panel_is_a_few_lines() {
        // The label is a global because the next chunk needs it, whereas the canvas is local and
        // is reached later as the label's parent. The table given to raise stands in for the
        // event's argument, whose link the listener reads. The last call replaces the size of 300
        // by 40 with 120 by 30, which the host checks at the end.
        Run("""
            local canvas = SceneObject("canvas"):add(Canvas)
            canvas.mode = CanvasMode.overlay
            label = SceneObject("label", canvas.transform):add(Label)
            label.text, label.colour, label.fontSize = "Lanterns: <b>5</b>", "#FFB45A", 28
            label.rect:setAnchors({0, 1}, {0, 1})
            label.rect.size = {300, 40}
            label.align = TextAlign.left | TextAlign.middle
            label.linkClicked:add(function(click) clicked = click.link end)
            label.linkClicked:raise({ link = "more" })
            assert(clicked == "more")
            assert(Scene.find(Label) == label and #Scene.findAll("Component") >= 3 and canvas.sceneObject:getBelow(Label) == label)
            SetRectTransformSizeDeltaNOGC(label.rect, 120, 30)
            """);
        // With both anchors at {0, 0}, the position of 50, 50 is counted from that corner and
        // matches the point clicked below. The counter begins as nil, hence "presses or 0".
        Run("""
            local button = SceneObject("button", label.transform.parent):add(Image).sceneObject:add(Button)
            button.transform:setAnchors({0, 0}, {0, 0})
            button.transform.anchoredPosition = {50, 50}
            button.clicked:add(function() presses = (presses or 0) + 1 end)
            """);
        // The new button gets two frames before the click and the click three more to reach the
        // listener. The expected count is exactly 1, so a click that is told once per frame would
        // fail as well.
        App.RunFrames(2);
        Run("SimulatedInput.click(50, 50)");
        App.RunFrames(3);
        Assert.Equal([1], Run("return presses"));
        var label = Scene.Find<Engine.UI.Label>()!;
        // The red part of #FFB45A is FF, that is 255 of 255, hence 1.
        Assert.Equal((new Vector2(120, 30), 1f, 28f), (label.Rect.Size, label.Colour.R, label.FontSize));
    }

    /// <summary>
    /// Each row is a script and a part of the message it must end with. Rows that begin with
    /// "test.lua:N:" pin the line too; the others leave the place open. Reading a misspelt member
    /// gives nil and fails only when the nil is used, so such messages join Lua's own complaint
    /// with a hint about the name. Ranges and positions are part of the text: one child gives "0 to
    /// 0", because children count from 0, and 1 &lt;&lt; 40 is shown as 1099511627776. Changing the
    /// wording of a message means changing its rows.
    /// </summary>
    [Theory]
    [InlineData("local x = nil\nx.y = 1", "test.lua:2: attempt to index a nil value")]
    [InlineData("SceneObject('a').transform.position = 5", "test.lua:1: a Vector3 is needed, not a number")]
    [InlineData("SceneObject('a').transform:setParent({})", "test.lua:1: bad argument 1 of setParent: a Transform is needed, not a table")]
    [InlineData("SceneObject('a').transform:setParent(SceneObject('b'))", "a Transform is needed, not a SceneObject")]
    [InlineData("local t = SceneObject('a').transform\nt:setParent(t)", "test.lua:2: \"a\" can't go below itself")]
    [InlineData("SceneObject('a').nonsense = 5", "test.lua:1: SceneObject has no nonsense that can be set")]
    [InlineData("local o = SceneObject('a') o:destroyNow() o:copy()", "test.lua:1: the SceneObject \"a\" is destroyed")]
    [InlineData("SceneObject.copy()", "a SceneObject must stand before the \":\", not nil")]
    [InlineData("Scene.findTagged('x', { 5 })", "test.lua:1: bad argument 2 of findTagged: in element 1: a SceneObject is needed, not a number")]
    [InlineData("GlobalEventManager.SetTypeMapping({ [7] = 'Nonsense' })", "bad argument 1 of SetTypeMapping: in element 7: there is no class \"Nonsense\"")]
    [InlineData("Rect(0, 0, 2, 2):overlaps({ 1, 'x' })", "test.lua:1: bad argument 1 of overlaps: in a Rect: a number is needed, not a string")]
    [InlineData("Rect(0, 0, 2, 2):overlaps({ 1, 0/0 })", "test.lua:1: bad argument 1 of overlaps: in a Rect: a number is needed, not nan (0/0)")]
    [InlineData("SceneObject('a').transform.position = Vector3(1, 0/0, 1)", "test.lua:1: its y must be a number, not nan (0/0)")]
    [InlineData("SceneObject('a').transform.position = { 0, 0 }", "test.lua:1: its z must be a number, not nil")]
    [InlineData("Physics.hit({ position = { 0, 9, 0 }, direction = { 0, -1, 0 } })", "bad argument 1 of hit: Ray has no \"position\", but origin, direction")]
    [InlineData("TimerManager.Instance:AddTimer(print, 0/0, 1, true)", "test.lua:1: bad argument 2 of AddTimer: a number is needed, not nan (0/0); it takes")]
    [InlineData("Asset.load('x', {})", "bad argument 2 of load: a class or its name is needed, not a table")]
    [InlineData("HotFixManager.OnApplyHotFix(5)", "bad argument 1 of OnApplyHotFix: a text is needed, not a number")]
    [InlineData("Transform()", "test.lua:1: a script can't make a Transform")]
    [InlineData("Time.delta = 5", "test.lua:1: Time has no delta that can be set")]
    [InlineData("Time.scal = 5", "test.lua:1: Time has no scal that can be set: write \"scale\"")]
    [InlineData("App.focusChanged:add(print('x'))", "test.lua:1: bad argument 1 of add: a function is needed, not nil")]
    [InlineData("SceneObject('a'):add(Button).clicked:add()", "test.lua:1: bad argument 1 of add: a function is needed, not nil")]
    [InlineData("TimerManager.Instance:AddTimer(print, 1)", "bad argument 3 of AddTimer: a number is needed, not nil; it takes (function callback, number delay, number repeatCount, boolean useRealTime)")]
    [InlineData("local t = SceneObject('a').transform SceneObject('b', t) t:child(1)", "test.lua:1: The children of \"a\" are 0 to 0, not 1")]
    [InlineData("Scene:findObject('a')", "bad argument 1 of findObject: a text is needed, not the class Scene")]
    [InlineData("SceneObject('a'):add(Label).align = TextAlign.mid", "test.lua:1: a TextAlign is needed, not nil")]
    [InlineData("SceneObject('a').layer = 99", "test.lua:1: Layers are 0 to 31, not 99")]
    [InlineData("SceneObject('a').layer = 1 << 40", "test.lua:1: a smaller number is needed, not 1099511627776")]
    [InlineData("SceneObject('a').layer = 1 / 0", "test.lua:1: a whole number is needed, not Infinity")]
    [InlineData("local v = Vector3(1, 2, 3)\nv = v + {}", "test.lua:2: attempt to perform arithmetic on a nil value")]
    [InlineData("coroutine.wrap(SceneObject.copy)()", "a SceneObject must stand before the \":\", not nil")]
    [InlineData("SceneObject('a'):add('Nonsense')", "bad argument 1 of add: there is no class \"Nonsense\"")]
    [InlineData("Scene.findObjct('A')", "test.lua:1: attempt to call a nil value (field 'findObjct'); Scene has no findObjct: write \"findObject\"")]
    [InlineData("SceneObject('a').transfrm:child(1)", "test.lua:1: attempt to index a nil value (field 'transfrm'); SceneObject has no transfrm: write \"transform\"")]
    [InlineData("Input.wentDown(Key.E)", "a Key is needed, not nil; Key has no E: write \"e\"")]
    [InlineData("Scen.findObject('A')", "(global 'Scen'); write \"Scene\"")]
    [InlineData("local f = Scene.nothing\nlocal t = nil + 1", "test.lua:2: attempt to perform arithmetic on a nil value")]
    [InlineData("setmetatable(nil, {})", "test.lua:1: bad argument #1 to 'setmetatable' (table expected, got nil)")]
    [InlineData("setmetatable({}, 3)", "test.lua:1: bad argument #2 to 'setmetatable'")]
    [InlineData("local function f() return f() + 1 end f()", "stack overflow")]
    [InlineData("return ('x'):rep(1 << 62)", "resulting string too large")]
    [InlineData("assert(load(string.dump(function() end), 'x', 'b'))", "attempt to load a binary chunk")]
    [InlineData("error({ code = 5 })", "table: { code = 5 }")]
    [InlineData("return require 'nowhere'", "no such file 'nowhere' in CustomLoaders!")]
    [InlineData("return require 'bay.nowhere'", "test.lua:1: module 'bay.nowhere' not found: no such file 'bay.nowhere' in CustomLoaders! It would be content/scripts/bay/nowhere.lua")]
    [InlineData("SceneObject('a'):add(Button).clicked = function() end", "test.lua:1: Button has no clicked that can be set: write clicked:add(function() … end)")]
    [InlineData("Material(nil).keywords = {}", "Material has no keywords that can be set: write :setKeyword(…)")]
    [InlineData("Material(nil).keywords:add('WET')", "test.lua:1: the list always has 0 elements")]
    [InlineData("App.memoryLow = print", "App has no memoryLow that can be set: write memoryLow:add(function() … end)")]
    [InlineData("SceneObject('a'):add(Button).clicked(print)", "write clicked:add(function() … end)")]
    [InlineData("SceneObject('a').transform.parent = SceneObject('b')", "Transform has no parent that can be set: write :setParent(…)")]
    [InlineData("SceneObject('a').parent = SceneObject('b')", "write transform:setParent(…)")]
    [InlineData("SceneObject('a'):add(Label).position = { 1, 2, 3 }", "write transform.position")]
    [InlineData("SceneObject('a').transform:get(Label)", "Transform has no get: write sceneObject:get")]
    [InlineData("return SceneObject('a').position.x", "SceneObject has no position: write transform.position")]
    [InlineData("Transform = {} return SceneObject('a').position.x", "SceneObject has no position: write transform.position")]
    [InlineData("SceneObject('a').get(Label)", "not the class Label: write :get(…), not .get(…)")]
    [InlineData("SceneObject('a').destroy()", "write :destroy(…), not .destroy(…)")]
    [InlineData("for _ in ipairs(nil) do end", "test.lua:1: attempt to index a nil value")]
    [InlineData("for _ in { 1 } do end", "write ipairs(…) or pairs(…) round the table")]
    [InlineData("if 1 != 2 then end", "test.lua:1: 'then' expected near '!'; ~= is for what differs")]
    [InlineData("local t = setmetatable({}, {__index = function(t, k) return t[k] end}) return t.x", "C stack overflow")]
    [InlineData("SceneObject('a'):add(Transform, debug.setmetatable(io.stdout, getmetatable(SceneObject('b')))) io.stdout:copy()", "must stand before")]
    [InlineData("debug.setupvalue(SceneObject.add, 1, 5) SceneObject('a'):add(nil)", "is needed, not nil")]
    public void Mistakes_end_as_an_error_at_their_line(string code, string message) => Assert.Contains(message, Error(code));

    [Fact]
    public void No_way_into_the_program_takes_what_is_no_number() {
        // A Lua function passed to "ask" or "where" becomes a delegate, so here the number enters
        // the host as the result of a callback and not as an argument.
        env.Global.Set("ask", (Func<Func<float, float>, float>)(static f => f(1)));
        env.Global.Set("where", (Func<Func<Vector3>, Vector3>)(static f => f()));
        env.Global.Set("numbers", new List<float> { 1 });
        env.Global.Set("known", new Dictionary<string, double>());
        // Six ways in: a callback's number, a part of a callback's vector, a list's index, a
        // list's method, a dictionary's key and a property. In the first, x is 1, and 1 / 0 - 1 /
        // 0 is infinity less infinity, which is NaN. The pattern is anchored at both ends, so the
        // message must name the line and stop right after the value.
        foreach (string code in (string[])["ask(function(x) return x / 0 - x / 0 end)", "where(function() return { 0, 0, 0/0 } end)", "numbers[1] = 0/0",
            "numbers:add(0/0)", "known.a = 0/0", "Time.scale = 0/0"]) Assert.Matches(@"^test\.lua:1: .*not nan \(0/0\)$", Error(code));
        // Infinity is a number and passes through the same callback unchanged.
        Assert.Equal(double.PositiveInfinity, First<double>("return ask(function() return math.huge end)"));
        // Inside a table NaN crosses unnoticed, since the table is handed over as a whole. It is
        // met only when the host reads the field as a float, and then it gives 0 instead of an
        // error.
        Assert.Equal(0, ((LuaTable)Run("return { far = 0/0 }")[0]!).Get<float>("far"));
    }

    [Fact]
    public void Errors_pass_both_ways_and_scripts_can_catch_them() {
        var inner = new InvalidOperationException("from the host");
        env.Global.Set("fail", (Action)(() => throw inner));
        var error = Assert.Throws<LuaException>(() => Run("local function deep()\n fail()\nend\ndeep()"));
        Assert.Equal("test.lua:2: from the host", error.Message);
        Assert.Same(inner, error.InnerException);
        Assert.Contains("test.lua:4", error.LuaStack);
        // pcall gives false and then the message, so select(2, …) picks the text. A coroutine has
        // a Lua stack of its own, and the error has to be caught there in the same form.
        Assert.Equal("test.lua:1: from the host", First<string>("return select(2, pcall(function() fail() end))"));
        Assert.Equal("test.lua:1: from the host", First<string>("return select(2, coroutine.resume(coroutine.create(function() fail() end)))"));
        for (int i = 0; i < 300; i++) {                 // nothing may be left of the frames that the error left
            Assert.Equal(false, Run("return pcall(fail)")[0]);
            // Rounds 0, 100 and 200 also collect the host's garbage, so the calls go on after
            // whatever the errors left behind has been cleared.
            if (i % 100 == 0) GC.Collect();
        }
    }

    [Theory]
    [InlineData("local s = 'x' while true do s = s .. s end")]
    [InlineData("local t = {} while true do t = { t, {} } end")]
    [InlineData("coroutine.wrap(function() local t = {} while true do t[#t + 1] = {} end end)()")]
    public void A_script_that_only_grows_ends_with_an_error(string code) {
        // 50 << 20 bytes are 50 MB. The rows reach the limit in different ways: the text doubles
        // and would hold 64 MB after 26 rounds, the tables form a long chain of small pieces, and
        // the last grows inside a coroutine.
        env.SetMemoryLimit(50 << 20);
        Assert.Contains("the scripts use more than 50 MB", Error(code));
        // Once the error has ended the script, nothing refers to what it piled up, so a full
        // collection must bring the use below 10 MB and the state must still run scripts.
        env.FullGc();
        Assert.True(env.Memory < 10 << 20);
        Assert.Equal(1, Run("return 1")[0]);
    }

    [Theory]
    [InlineData("search()")]
    [InlineData("assert(coroutine.resume(coroutine.create(search)))")]
    [InlineData("coroutine.wrap(function() coroutine.wrap(search)() end)()")]
    [InlineData("while true do pcall(search) end")]
    public void An_endless_loop_ends_with_an_error_and_is_not_called_again(string call) {
        env.Patience = 50;
        env.Tick();
        Run("calls = 0\nfunction search() calls = calls + 1\nwhile true do calls = calls + 0 end end");
        var update = First<LuaFunction>($"return function() {call} end");
        // The calls go outer, host, update, search, so the error has to pass through the host on
        // its way out. This tells apart the function that ran on from the one that only called it.
        env.Global.Set("inner", (Action)(() => update.Run()));
        var outer = First<LuaFunction>("return function() inner() return 7 end");
        Assert.Contains("test.lua:3: this runs on and on", Assert.Throws<LuaException>(outer.Run).Message);
        env.Tick();
        // After the Tick, outer runs through and returns 7, while update.Run inside it returns
        // without entering the script. So calls stays at 1; in the row that loops over pcall this
        // also shows that search wasn't started again after its error was caught.
        Assert.Equal(7, outer.Ask<int>());              // it has done nothing wrong
        Assert.Equal(1, First<int>("return calls"));
    }

    /// <summary>Few of its steps take as long as many others.</summary>
    [Theory]
    [InlineData("while true do local text = ('x'):rep(1000000) end")]
    [InlineData("while true do pcall(string.find, string.rep('a', 150), '.-.-.-b') end")]
    public void Slow_steps_count_by_their_time(string code) {
        env.Patience = 50;
        env.Tick();
        // TickCount64 counts milliseconds, so the script has 20 seconds to be stopped. The bound
        // is wide so that a slow machine doesn't fail the test.
        long start = Environment.TickCount64;
        // A watch that only counted Lua instructions would hardly move here, as the time goes into
        // single library calls. Without a "b" in 150 letters, the three wildcards are tried with
        // every start and every split, some 22 million of them, all within one string.find.
        Assert.Contains("this runs on and on", Error(code));
        Assert.InRange(Environment.TickCount64 - start, 0, 20_000);
    }

    /// <summary>
    /// The text has no "b" and no "=". In the first pattern four wildcards touch, so starts and
    /// splits multiply to about 3000^5 / 120, or 2 * 10^15. In the second, a "=" must follow the
    /// first wildcard, so each start is scanned once, about 4.5 million steps. In the third, %
    /// makes each dot a plain dot, so there is no wildcard. A null error means that the search must
    /// run and find nothing.
    /// </summary>
    [Theory]
    [InlineData("(.-)(.-).-.-b", "this pattern would take for ever: it has 4 wildcards side by side, for 3000 letters")]
    [InlineData("(.-)=(.-)=(.-)=(.-)", null)]
    [InlineData("%.-%.-%.-b", null)]
    public void A_pattern_that_would_take_for_ever_is_refused(string pattern, string? error) {
        string code = $"return string.find(string.rep('a', 3000), '{pattern}')";
        if (error == null) Assert.Null(Run(code)[0]);
        else Assert.Contains(error, Error(code));
    }

    [Fact]
    public void An_endless_wait_for_a_name_that_is_not_there_is_told_where_it_stands() {
        env.Patience = 50;
        env.Tick();
        // SceneObject has no isReady, so the read gives nil and "not nil" keeps the loop going.
        // StartsWith pins the line and leaves the rest of the message open.
        Assert.StartsWith("test.lua:2: this runs on and on", Error("local box = SceneObject('box')\nwhile not box.isReady do end"));
    }

    /// <summary>
    /// Each row catches the error in another way: by pcall in a function that calls itself, by a
    /// new coroutine per round, by pcall round a call through the host, and by xpcall. If the error
    /// were raised only once, the surrounding loop would just go on.
    /// </summary>
    [Theory]
    [InlineData("local function again() while true do pcall(again) end end again()")]
    [InlineData("while true do coroutine.resume(coroutine.create(function() while true do end end)) end")]
    [InlineData("while true do pcall(inner, function() while true do end end) end")]
    [InlineData("while true do xpcall(coroutine.wrap(function() while true do end end), print) end")]
    public void Nothing_that_a_script_catches_keeps_it_going(string code) {
        env.Patience = 50;
        env.Tick();
        // The Lua function arrives as an Action and is called from the host, so the error crosses
        // the host before pcall sees it.
        env.Global.Set("inner", (Action<Action>)(static step => step()));
        Assert.Contains("this runs on and on", Error(code));
        // No Tick comes between, so the state must be ready for a short script as soon as the
        // error has left the endless one.
        Assert.Equal(1, Run("return 1")[0]);
    }

    /// <summary>The scripts' own watch over their memory ends in the same round, after it or before it.</summary>
    [Theory]
    [InlineData("")]
    [InlineData("collectgarbage()")]
    public void A_finaliser_that_never_ends_is_stopped(string before) {
        env.Patience = 50;
        env.Tick();
        var told = new List<string>();
        Log.Written += (text, _, _) => told.Add(text);
        // In an interpolated string {{ and }} stand for single braces, and {before} puts in the
        // row's text. The second row thus collects once while the value is still held, and again
        // after it is let go. Lua doesn't pass an error in __gc to the script that was running, so
        // the chunk must still return 1 and the error is looked for in the log.
        Assert.Equal(1, Run($"local it = setmetatable({{}}, {{ __gc = function() while true do end end }}) {before} it = nil collectgarbage() return 1")[0]);
        Assert.Contains(told, static text => text.Contains("test.lua:1: this runs on and on", StringComparison.Ordinal));
    }

    [Fact]
    public void Recursion_without_end_is_told_with_its_place_and_not_called_again() {
        // The "1 +" matters: "return f()" alone would be a tail call, which reuses its frame and
        // would loop without filling the stack.
        var endless = First<LuaFunction>("local function f()\n return 1 + f() end\n return f");
        Assert.Matches("test.lua:[12]: stack overflow", Assert.Throws<LuaException>(endless.Run).Message);        // the line, or where the function begins
        // The second Run must return without throwing: a function that ended in this way is
        // skipped, not tried again.
        endless.Run();
    }

    [Fact]
    public void Recursion_through_both_sides_ends_in_an_error() {
        // Every turn adds frames of Lua and of the host. A stack overflow in .NET ends the process
        // and can't be caught, so the nesting must be stopped before the host's stack is full. In
        // the second script each turn opens a new coroutine with a fresh Lua stack, so a limit per
        // coroutine would not be enough.
        env.Global.Set("again", (Action)(() => env.Global.Get<LuaFunction>("f")!.Run()));
        Assert.Contains("stack overflow", Error("function f() again() end f()"));
        Assert.Contains("stack overflow", Error("function f() coroutine.wrap(function() again() end)() end f()"));
        Assert.Equal(1, Run("return 1")[0]);
    }

    [Fact]
    public void Callbacks_of_scripts_can_be_added_and_removed() {
        Run("""
            heard = {}
            function listener(active) heard[#heard + 1] = active end
            App.focusChanged:add(listener)
            """);
        // The event must keep the script's listener alive by itself; if the delegate made for it
        // could be collected, the report below would not be heard.
        GC.Collect();
        App.ReportFocus(false);
        // The function crosses to the host a second time, and remove must still find what add
        // stored. The later report of true then goes unheard, which leaves one entry, false.
        Run("App.focusChanged:remove(listener)");
        App.ReportFocus(true);
        Assert.Equal([1, false], Run("return #heard, heard[1]"));

        // A callback of the host is a function like any other, and comes back as itself.
        Action callback = () => { };
        // For the script the delegate is a plain function, equal to itself on repeated reads, and
        // the host gets the same delegate back, not a wrapper round it.
        env.Global.Set("callback", callback);
        Assert.Equal(["function", true, callback], Run("callback() return type(callback), callback == callback, callback"));
    }

    [Fact]
    public void What_outlives_its_scripts_does_nothing_and_says_so() {
        var kept = First<LuaFunction>("return function() return 5 end");
        var table = First<LuaTable>("return { a = 1 }");
        Run("App.focusChanged:add(function() error('must not run') end)");
        var box = new SceneObject("box");
        env.Global.Set("box", box);
        env.Dispose();
        var warnings = new List<string>();
        // The handler is added after the environment is closed, so only warnings from the uses
        // below are counted. Three uses give two warnings: the function is used twice but tells
        // only once.
        Log.Written += (text, _, kind) => { if (kind == LogKind.Warning) warnings.Add(text); };

        Assert.Empty(kept.Call());
        Assert.Equal(0, kept.Ask<int>());
        Assert.Equal(0, table.Get<int>("a"));
        App.ReportFocus(false);
        App.ReportFocus(true);
        Assert.Equal(2, warnings.Count);                 // the function and the table; the listener has left its event

        // A new state on the same translator. The object belongs to the host and crosses again,
        // whereas the function belonged to the closed state and arrives as nil.
        using var next = new LuaEnv(env.Translator);
        next.Global.Set("box", box);
        next.Global.Set("old", kept);
        Assert.Equal(["box", null], next.DoString("return box.name, old"));
    }

    [Fact]
    public void A_script_may_end_its_own_state() {
        // The script closes the state it is running in. Freeing it at once would take the stack
        // from under the chunk, so the rest still has to run, make its object and return 3; by the
        // time control is back here the state counts as closed.
        env.Global.Set("stop", (Action)env.Dispose);
        Assert.Equal([3], Run("stop() local o = SceneObject('late') return 3"));
        Assert.True(env.IsClosed);
        Assert.NotNull(Scene.FindObject("late"));
    }

    [Fact]
    public void Objects_are_freed_on_both_sides() {
        // The count is compared with its value before the script, since the translator may hold
        // objects already. Destroying an object in the scene doesn't by itself drop Lua's hold on
        // it; that takes the collection.
        int before = env.Translator.Count;
        Run("for i = 1, 1000 do local o = SceneObject('x') o:destroyNow() end");
        env.FullGc();
        Assert.Equal(before, env.Translator.Count);

        var weak = Hold();
        // Finalisers run on their own thread, so one collection may not be enough; five rounds
        // bound the wait.
        for (int i = 0; i < 5 && weak.IsAlive; i++) {
            GC.Collect();
            GC.WaitForPendingFinalizers();
        }
        // The order matters: the host's table object must be gone first, then Tick and the Lua
        // collection can let go of the table. Its entry in "held" has a weak key and vanishes once
        // nothing else refers to the table.
        env.Tick();
        env.FullGc();
        Assert.Equal(0, First<int>("local n = 0 for _ in pairs(held) do n = n + 1 end return n"));

        // A method of its own, so that no local or temporary in the test's frame keeps the table
        // reachable while the loop waits for it to be collected.
        WeakReference Hold() => new(Run("held = setmetatable({}, {__mode = 'k'}) local t = {} held[t] = 1 return t")[0]);
    }

    [Fact]
    public void A_destroyed_panel_is_freed_though_its_listeners_hold_it() {
        int before = env.Translator.Count;
        // The listeners capture the button, the panel and the trigger, and these hold the
        // listeners through their events. Such a ring runs through both heaps, and neither
        // collector sees the whole of it, so destroying the panel has to break it.
        Run("""
            for i = 1, 50 do
                local panel = SceneObject("panel"):add(Canvas)
                local button, trigger = SceneObject("button", panel.transform):add(Button), panel.sceneObject:add(PointerTrigger)
                button.clicked:add(function() button.name = panel.name end)
                trigger:on(PointerEventKind.click):add(function() trigger.enabled = false end)
                panel.sceneObject:destroyNow()
            end
            """);
        // Lua and the host collect in turn, as what one side frees may be the last thing that held
        // something on the other. The loop ends early once the count is back.
        for (int i = 0; i < 5 && env.Translator.Count > before; i++) {
            env.FullGc();
            GC.Collect();
            GC.WaitForPendingFinalizers();
            env.Tick();
        }
        env.FullGc();
        Assert.InRange(env.Translator.Count, 0, before + 4);            // the last ones may still lie on the stack
    }

    /// <summary>
    /// The script ends its hold on the object by calling __gc itself, twice. The second call must
    /// change nothing, or it could take an object handed out later, such as "fresh". The transform
    /// isn't touched and still leads to the scene object, which crosses to Lua anew.
    /// </summary>
    [Fact]
    public void Whoever_ends_an_object_by_hand_loses_only_that_one() => Assert.Equal(["fresh", "old"], Run("""
        local old = SceneObject("old")
        local place = old.transform
        getmetatable(old).__gc(old)
        getmetatable(old).__gc(old)
        return SceneObject("fresh").name, place.sceneObject.name
        """));

    [Fact]
    public void Warnings_and_failed_ends_of_values_are_logged() {
        var warnings = new List<string>();
        Log.Written += (text, _, kind) => { if (kind == LogKind.Warning) warnings.Add(text); };
        Run("warn('@on') warn('low ', 'tide') setmetatable({}, { __gc = function() error('late') end }) collectgarbage()");
        Assert.Equal(["low tide", "error in __gc (test.lua:1: late)"], warnings);
    }

    /// <summary>Scripts may ask whether something is there. What is there under nearly the same name was meant.</summary>
    [Fact]
    public void Reading_what_is_written_otherwise_gives_nothing_and_is_told_once() {
        var warnings = new List<string>();
        Log.Written += (text, _, kind) => { if (kind == LogKind.Warning) warnings.Add(text); };
        // All three reads give nil, so "or" goes through each of them. Two rounds with a new lamp
        // make four reads of nearly right names but only two warnings, so what was told is
        // remembered beyond the single object. "nonsense" is close to no member and stays silent.
        Run("for _ = 1, 2 do local lamp = SceneObject('a'):add(Light) assert(not (lamp.color or lamp.Range or lamp.nonsense)) end");
        Assert.Equal(["Light has no color: write colour", "Light has no Range: write range"], warnings);
    }

    [Fact]
    public void Lists_dictionaries_and_sets_of_the_host_are_used_in_place() {
        var list = new List<int> { 1, 2 };
        var map = new Dictionary<string, float> { ["a"] = 1 };
        env.Global.Set("list", list);
        env.Global.Set("map", map);
        env.Global.Set("set", new HashSet<string> { "east", "west" });
        // Indexes count from 1 here. [1, 2] gets 7 by a write just past its end, then 8, and
        // removeAt(1) drops the first element, which leaves [2, 7, 8]. ipairs adds 2 + 14 + 24 =
        // 40 and pairs takes the same away. Writing nil to a key of the dictionary removes the
        // entry.
        Run("""
            list[3] = 7; list:add(8); list:removeAt(1)
            local sum = 0
            for i, v in ipairs(list) do sum = sum + i * v end
            for i, v in pairs(list) do sum = sum - i * v end
            assert(sum == 0 and table.concat(list, " ") == "2 7 8" and #list == 3 and list[4] == nil)
            map.b = 2.5; map.a = nil
            for k, v in pairs(map) do assert(k == "b" and v == 2.5) end
            local members = {}
            for member in pairs(set) do members[#members + 1] = member end
            table.sort(members)
            assert(table.concat(members, " ") == "east west")
            """);
        // The host's own list has changed, so the script worked on it and not on a copy.
        Assert.Equal([2, 7, 8], list);
        Assert.Equal(2.5f, Assert.Single(map).Value);
        Assert.Contains("a number is needed, not a table", Error("list:add({})"));

        // A table that is given to be filled is filled; a list that came from the host can be filled again.
        Run("""
            local root = SceneObject("root")
            for i = 1, 3 do SceneObject("leaf", root.transform).tag = "leaf" end
            local found = { root, root, root, root }
            Scene.findTagged("leaf", found)
            assert(#found == 3 and found[3].name == "leaf")
            local list = Scene.findTagged("leaf")
            found[1]:destroyNow()
            assert(Scene.findTagged("leaf", list) == list and #list == 2)
            """);
    }

    [Fact]
    public void Calls_allocate_nothing() {
        env.Global.Set("object", new SceneObject("box"));
        // The object is read from the globals once and kept in a local that the function captures,
        // so the measured calls contain only the two property writes and the sum.
        var there = First<LuaFunction>("local o = object return function(a, b) o.transform.siblingIndex = 0 o.layer = 3 return a + b end");
        float sum = 0;
        Assert.Equal(0, LeastAllocated(() => {
            // The sum starts again inside the measured code, so the total checked below, 10,000 *
            // 3, holds however many times LeastAllocated runs it.
            sum = 0;
            for (int i = 0; i < 10_000; i++) sum += there.Ask<float, float, float>(1, 2);
        }));
        Assert.Equal(30_000, sum);
    }

    [Fact]
    public void Objects_answer_alike_whatever_they_are_asked_for_more() {
        // The metatable's __index is a function at first, a table after 2,000 method calls, and a
        // function again after 30,000 reads of a property. The script asks the same questions in
        // each phase, also through two levels of inheritance and with the texts of two errors. A
        // method added to the class while __index is a table must be found as well.
        var answers = env.DoString("""
            local box, key = SceneObject 'box', 'name'
            local heir = setmetatable({}, { __index = setmetatable({}, { __index = box }) })
            local function ask()
                local _, fault = pcall(function() return box.nothing.x end)
                local _, wrong = pcall(function() return box:get() end)
                return table.concat({
                    type(getmetatable(box).__index), box.name, box[key], heir.name, tostring(heir.nothing), tostring(box[1]),
                    tostring(SceneObject.layer), box.transform.sceneObject.name, fault, wrong
                }, ' | ')
            end
            local all = { ask() }
            for _ = 1, 2000 do box:get(Transform) end
            all[2] = ask()
            function SceneObject:greet() return 'I am ' .. self.name end
            all[3] = box:greet()
            for _ = 1, 30000 do local _ = box.name end
            for _ = 1, 10 do box:get(Transform) end
            all[4] = ask()
            return table.unpack(all)
            """);
        Assert.StartsWith("function | box | box | box | nil | nil | nil | box", (string)answers[0]!);
        // The second answer may differ from the first only in its leading word, the type of
        // __index. The last one must be equal to the first throughout, which also shows that
        // __index has gone back to a function.
        Assert.Equal("table" + ((string)answers[0]!)["function".Length..], answers[1]);
        Assert.Equal("I am box", answers[2]);
        Assert.Equal(answers[0], answers[3]);
    }
}
