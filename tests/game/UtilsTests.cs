/*
 * Checks the helpers of the game's scripts against a headless engine: encryption, screen
 * positions, searches in the scene tree, folders, battle curves, drawn lines and copies that are
 * used again. Each test builds its own small scene or folder and compares results with values
 * worked out by hand. Several helpers reach their surroundings through static members, such as the
 * main camera, the resource loader and the Lua manager, so a test has to set these before it calls
 * them. Frames are run where a result appears during an update and not in the call itself.
 */
using System.Collections;
using System.Numerics;
using System.Security.Cryptography;
using Client.Content;
using Client.Game;
using Client.Net;
using Client.Scripts;
using Client.Stage;
using Engine;
using Engine.Assets;
using Engine.Effects;
using Engine.Graphics;
using Engine.Maths;
using Engine.Scenes;
using Engine.Tests;
using Engine.UI;
using Vexmoor;
using Vexmoor.Base;

namespace Client.Tests;

public sealed class UtilsTests : EngineTest {
    /// <summary>
    /// Sixteen characters of one byte each, a length the cipher accepts; the five of "short" make
    /// Encrypt throw.
    /// </summary>
    const string Key = "0123456789abcdef", Start = "fedcba9876543210";

    [Fact]
    public void Encrypted_texts_come_back() {
        string secret = UT_Utils.Encrypt("héllo 汉字 {}", Key, Start);
        Assert.DoesNotContain("llo", secret);
        Assert.Equal("héllo 汉字 {}", UT_Utils.Decrypt(secret, Key, Start));
        // This wrong key is sixteen characters long as well, so it is its content that makes
        // decryption fail and not its length.
        Assert.ThrowsAny<CryptographicException>(() => UT_Utils.Decrypt(secret, "another key here", Start));
        Assert.ThrowsAny<CryptographicException>(() => UT_Utils.Encrypt("a", "short", Start));
    }

    [Fact]
    public void An_alert_stands_above_its_place_on_the_screen() {
        var eye = new SceneObject("eye").Add<Camera>();
        LC_WorldManager.Instance.m_kMainCamera = eye;
        var alert = new SceneObject("alert", new SceneObject("canvas").Add<Canvas>().Transform).Add<Image>().Rect;
        App.RunFrames(1);
        // Ten ahead keeps the place in view, and two to the right moves it off the centre, so a
        // mix-up of the axes would show. The alert belongs 60 pixels above the projected point.
        var place = eye.Transform.Position + eye.Transform.Forward * 10 + eye.Transform.Right * 2;
        LA_LuaFunction.SetMonsAlertPos(alert, place.X, place.Y, place.Z);
        var seen = eye.WorldToScreen(place);
        Assert.Equal(0, Vector2.Distance(new(seen.X, seen.Y + 60), new(alert.Position.X, alert.Position.Y)), 0.1);
    }

    [Fact]
    public void Plates_stand_at_their_people_in_a_window_of_any_size() {
        var eye = new SceneObject("eye").Add<Camera>();
        LC_WorldManager.Instance.m_kMainCamera = eye;
        foreach (var (width, height) in ((int, int)[])[(800, 600), (1920, 1080), (640, 360)]) {
            Screen.SetSize(width, height);
            App.RunFrames(1);
            // A place straight ahead falls on the middle of the screen. The result is measured
            // from there, so what remains is the fixed offset of (0, -36), the same for all three
            // sizes.
            var place = eye.Transform.Position + eye.Transform.Forward * 10;
            LA_LuaFunction.GetNPCScreenPos(place.X, place.Y, place.Z, out float right, out float up, out _);
            Assert.Equal(0, Vector2.Distance(new(0, -36), new(right, up)), 0.1);
        }
    }

    [Fact]
    public void Only_the_program_itself_can_answer_in_plain_text() {
        Assert.True(RecoveryServerListAdapter.TryGetResponse("https://any/client/config", out string? answer));
        Assert.Equal("""{"code":0,"data":{}}""", UT_Utils.Decrypt(answer!, Key, Start));
        // Readable JSON behind a prefix is refused for its format with a FormatException, where a
        // wrong key gives a CryptographicException.
        Assert.Throws<FormatException>(() => UT_Utils.Decrypt("TQ5_RECOVERY_JSON:{\"code\":1}", Key, Start));
    }

    [Fact]
    public void Children_go_from_the_end_and_some_stay() {
        var parent = new SceneObject("parent");
        var children = Enumerable.Range(0, 5).Select(i => new SceneObject($"{i}", parent.Transform)).ToList();
        // Of the children 0 to 4 the two calls together remove 1, 2 and 3. The parent's count
        // drops to 2 at once, while the objects themselves are looked at a frame later, when
        // pending destruction has been carried out.
        UT_Utils.ClearChildAll(parent.Transform, 1, 9);
        UT_Utils.ClearAll(parent.Transform, 1, 1);
        Assert.Equal(2, parent.Transform.ChildCount);
        App.RunFrames(1);
        Assert.Equal([true, false, false, false, true], children.Select(c => c.Alive()));
    }

    /// <summary>
    /// Its class name matters, as one search below finds it by the text "Door".
    /// </summary>
    sealed class Door : Component;

    [Fact]
    public void Things_are_found_up_and_down() {
        var house = new SceneObject("house");
        var door = house.Add<Door>();
        var room = new SceneObject("x", house.Transform);
        var deep = new SceneObject("x", room.Transform);
        var last = new SceneObject("x", house.Transform);
        var found = new List<Transform>();
        // The order is by depth: both direct children of the house come before the one inside the
        // room, although that one's parent was found first. Equal names do not end the search.
        UT_Utils.FindAllChildRecursive(house.Transform, "x", found);
        Assert.Equal([room.Transform, last.Transform, deep.Transform], found);
        // The search climbs from deep through room to house, and gives null once there is no
        // parent left.
        Assert.Same(door, UT_Utils.GetComponentReverseWithName(deep.Transform, "Door"));
        Assert.Same(door, UT_Utils.GetComponentReverse<Door>(deep.Transform));
        Assert.Null(UT_Utils.GetComponentReverseWithName(deep.Transform, "Window"));
        deep.DestroyNow();
        // A destroyed object counts as null although the variable still refers to it; an ordinary
        // object such as a string does not.
        Assert.Equal((true, true, false), (UT_Utils.IsNull(deep), UT_Utils.IsNull(null), UT_Utils.IsNull("text")));

        last.Transform.Position = new(1, 50, 1);
        // Height is ignored, so 50 up does not matter. The offset of (1, 1) is about 1.41 long and
        // still lies within 1, while (1, 1.1) does not, which fits a square measured along each
        // axis and not a circle.
        Assert.True(UT_Utils.IsInRadius(house.Transform, last.Transform, 1));
        Assert.False(UT_Utils.IsInRadius(last.Transform, 0, 2.1f, 1));
    }

    /// <summary>
    /// One postfix is cut, so "a/b.tar.gz" keeps its ".tar". Without a dot both results are empty;
    /// the path is not handed back whole.
    /// </summary>
    [Theory]
    [InlineData("a/b.tar.gz", "a/b.tar", "gz")]
    [InlineData("a/b", "", "")]
    public void Paths_end_at_the_last_dot(string path, string without, string postfix) =>
        Assert.Equal((without, postfix), (UT_Utils.GetPathWithoutPostfix(path), UT_Utils.GetPostfix(path)));

    [Fact]
    public void A_cleared_folder_keeps_the_saved_game() {
        string folder = TemporaryFolder + "/clear";
        Directory.CreateDirectory(folder + "/sub/deeper");
        foreach (var name in (string[])["save.dat", "ClientLog.txt", "other.txt", "sub/file"]) File.WriteAllText($"{folder}/{name}", "");
        // With false the subfolder stays and the loose file other.txt goes; with true the
        // subfolder goes too. The saved game and the log survive the first call.
        UT_Utils.DeleteDirectory(folder, false);
        Assert.Equal(["ClientLog.txt", "save.dat", "sub"], Directory.GetFileSystemEntries(folder).Select(Path.GetFileName).Order(StringComparer.Ordinal));
        UT_Utils.DeleteDirectory(folder, true);
        Assert.False(Directory.Exists(folder + "/sub"));
        // A missing folder is reported in the log and not thrown. The braces in its name would
        // upset a message that was used as a format string.
        UT_Utils.DeleteDirectory(folder + "/{0}", true);
        Assert.StartsWith("Clear directory error:System.IO.DirectoryNotFoundException", TakeError());
    }

    [Fact]
    public void Curves_of_battle_come_with_their_pool() {
        var loader = new Loader();
        CoreSetting.m_kResourceLoader = loader;
        UT_Utils.Init();
        // Until the pool has arrived, a name has the index -1 and a curve the value 0, so callers
        // need no check of their own.
        Assert.Equal((-1, 0f), (UT_Utils.GetBattleAnimCurveIdx("hit"), UT_Utils.EvaluateBattleCurve(0, 1)));
        loader.Pool.kKeys = ["jump", "hit"];
        loader.Pool.kCurves = [new Curve(), new Curve(new CurveKey(0, 5))];
        // Plays the end of the load with the handle 7. Then "hit" is found at index 1, its single
        // key gives 5 at any time, and index 2, one past the end, gives 0.
        loader.Complete!(7);
        Assert.Equal((1, 5f, 0f), (UT_Utils.GetBattleAnimCurveIdx("hit"), UT_Utils.EvaluateBattleCurve(1, 1), UT_Utils.EvaluateBattleCurve(2, 1)));
        UT_Utils.UnInit();
        // The second call must not release the handle again: 7 appears once in the list.
        UT_Utils.UnInit();
        Assert.Equal([7L], loader.Released);
        Assert.Null(UT_Utils.GetBattleAnimCurve("hit"));
        CoreSetting.m_kResourceLoader = null;
    }

    [Fact]
    public void Without_ground_the_height_stays_or_is_the_default() {
        var place = new Vector3(1, 2, 3);
        // With true the given height is kept and the default ignored; with false the default
        // replaces it, here 2 by -9.
        Assert.Equal(place, UT_Utils.ConvertPosMeshY(place, true, float.MinValue));
        Assert.Equal(new Vector3(1, -9, 3), UT_Utils.ConvertPosMeshY(place, false, -9));
    }

    /// <summary>
    /// Answers the three calls that the curve pool needs. The others throw, so that a helper which
    /// starts to use another way of loading fails here visibly.
    /// </summary>
    sealed class Loader : IResourceLoad {
        public readonly UT_BattleCurvePoolAsset Pool = new();
        public readonly List<long> Released = [];
        public Action<long>? Complete;

        /// <summary>
        /// Keeps the callback instead of calling it, which lets the test look at the time before
        /// the load is done.
        /// </summary>
        public long PoolLoadUObjectAsync(string assetName, Action<long>? callBack, bool defaultActiveValue) { Complete = callBack; return 7; }
        public EngineObject? GetIDObject(long id) => id == 7 ? Pool : null;
        public void ReleaseAsset(long handlerId) => Released.Add(handlerId);

        public object? GetDataObjById(long id) => throw new NotSupportedException();
        public T? GetIDObjectByType<T>(long id) where T : class => throw new NotSupportedException();
        public void UnLoadUObjectByID(long id) => throw new NotSupportedException();
        public IEnumerator LoadSceneResAsync(string sceneName, int sceneMode, Action<float>? state, Action<object>? callback) =>
            throw new NotSupportedException();
        public byte[]? LoadUserData(string name) => throw new NotSupportedException();
        public long LoadUObjectToID(string assetName, Action<long>? callback) => throw new NotSupportedException();
        public long LoadUObjectToID(string assetName, int type, Action<long>? callback) => throw new NotSupportedException();
        public long LoadUObjectAsync(string assetName, Action<EngineObject?>? callback) => throw new NotSupportedException();
        public long AsyncLoadAsset<T>(string resName, Action<T>? action) => throw new NotSupportedException();
        public void OnLoadCdnFile(string fileName, Action<int>? onProgress, Action<string>? onComplete, string md5) => throw new NotSupportedException();
        public void OnLoadCdnFileToPath(string fileName, string savePath, Action<int>? onProgress, Action<string>? onComplete, string md5) =>
            throw new NotSupportedException();
        public bool IsFileExist(string fileName) => throw new NotSupportedException();
        public bool IsAssetValid(string fileName) => throw new NotSupportedException();
    }

    /// <summary>
    /// A curve needs four control points, so three draw nothing. Four give 50 points, and the fifth
    /// adds another 50. The last point lies exactly on the last control point.
    /// </summary>
    [Theory]
    [InlineData(3, 0)]
    [InlineData(4, 50)]
    [InlineData(5, 100)]
    public void A_line_curves_along_its_control_points(int controls, int points) {
        var line = new SceneObject("line").Add<LineRenderer>();
        var curve = line.SceneObject.Add<UT_Bezier>();
        curve.m_kControlPoints = [.. Enumerable.Range(0, controls).Select(i => new SceneObject().Transform)];
        for (int i = 0; i < controls; i++) curve.m_kControlPoints[i].Position = new(i, i * i, 0);
        App.RunFrames(2);
        Assert.Equal(points, line.PointCount);
        if (points > 0) Assert.Equal(curve.m_kControlPoints[^1].Position, line.GetPoint(points - 1));
    }

    [Fact]
    public void What_the_parts_of_a_copy_have_found_and_made_is_there_for_its_next_user_too() {
        LA_LuaManager.Instance.Init(true);
        LA_LuaManager.Instance.GetLuaGlobalEnv()!.DoString("package.preload.lamp = function() return { New = function() return {} end } end");
        var template = new SceneObject("lamp") { Active = false };
        var part = new SceneObject("flame", template.Transform) { Active = false };
        template.Add<LA_LuaComponent>().m_kLuaFileShortPath = "lamp";
        template.Add<LineRenderer>();
        template.Add<UT_Bezier>().m_kControlPoints = [.. Enumerable.Repeat(template.Transform, 4)];
        part.Add<MeshRenderer>().Material = new(Asset.BuiltIn<Shader>("Unlit/Glass"));
        part.Add<HVFXShaderHelper>();
        var copy = template.CopyForReuse();
        // The second round must find what the first found. Four frames of 0.1 s give 0.3, as the
        // first one counts from zero; without a reset the second round would go on from the old
        // time.
        for (int use = 0; use < 2; use++) {
            copy.Active = true;
            copy.Transform.Child(0).SceneObject.Active = true;      // its user lights it
            App.RunFrames(4, 0.1f);
            Assert.Equal(50, copy.Get<LineRenderer>()!.PointCount);
            Assert.Equal(0.3f, copy.GetBelow<MeshRenderer>()!.Material!.GetFloat("_PastTime"), 1e-4f);
            Assert.Null(copy.Get<LA_LuaComponent>()!.GetLuaInstanceTable());
            // Leaves traces on purpose: a Lua instance and an emptied line. The next round then
            // shows that Renew drops the one and that the other is drawn again, although no
            // control point has moved.
            copy.Get<LA_LuaComponent>()!.InitLua(false);
            copy.Get<LineRenderer>()!.PointCount = 0;
            copy.Active = false;
            copy.Renew();
        }
        LA_LuaManager.Instance.UnInit(true);
    }

    [Fact]
    public void Choices_are_added_to_those_of_a_list() {
        var list = new SceneObject("list").Add<DropDown>();
        list.SetOptions(["a", "b"]);
        // Called through its class, because list.SetOptions would pick the list's own method,
        // which takes precedence over an extension.
        EngineExtension.SetOptions(list, ["c"]);
        Assert.Equal(["a", "b", "c"], list.Options);
    }
}
