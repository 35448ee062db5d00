/*
 * Exercises asset loading through the pool, the resource loader and recorded groups. OnCreated
 * notes the global settings, OnStart replaces them and sets up the managers, and OnUpdate moves
 * loads along and delivers them. Tests are started from the buttons or by callers and note the ids
 * they get: single loads in LoadId, the panel group in _loadIdList. TestUnloadLoadId and
 * DisposeLoader give these back, and OnDestroyed calls both before it restores the settings.
 */
using System.Collections;
using Client.Base;
using Client.Content;
using Client.Scripts;
using Client.Stage;
using Engine;
using Engine.Graphics;
using Engine.Scenes;
using Engine.UI;
using Vexmoor;
using Vexmoor.Base;
using Vexmoor.MuliThreadJobWork;
using Vexmoor.ZkAsset;
using ZkAsset;
using Pool = Client.Content.UT_PrefabPoolManager;

namespace Client.Tools;

/// <summary>Loads and releases again and again, to see whether pools and loads bear it.</summary>
public sealed class TestPrefabPool : Component {
    // In the order in which they are loaded.
    static readonly string[] panels = [.. """
        achievement_awardlistwidget achievement_deswidget achievement_listwidget achievement_task_listcellwidget
        achievement_task_listwidget achievement_task_typewidget achievement_tipwidget
        spine_achievement_lihe
        achievement_awardpanel achievement_taskpanel achievement_upgradeclassifypanel achievement_upgradepanel achievementpanel
        activitycalender_boxwidget activitycalender_listwidget activitycalender_taskwidget activitycalenderwidget
        activitychallenge_listwidget activitychallengewidget activityweekly_daywidget activityweekly_list_cellwidget
        activityweekly_listwidget activityweeklywidget activitypanel autoattack_skillwidget autoattacktogwidget
        """.Split((char[]?)null, StringSplitOptions.RemoveEmptyEntries)
        .Select(static name => name.StartsWith("spine", StringComparison.Ordinal) ? name : "ui_sys_" + name)];

    /// <summary>
    /// Pool ids of the panels, kept apart from LoadId because they go back to the pool as PT_SCENE
    /// and not to the resource loader.
    /// </summary>
    readonly List<long> _loadIdList = [];
    /// <summary>What the load tests still hold.</summary>
    public readonly List<long> LoadId = [];
    /// <summary>With those of the group.</summary>
    public int Held => LoadId.Count + _loadIdList.Count;
    public int loadID1;
    public Routine? co;
    Loader? _loader;
    (Transform? Pool, IResourceLoad? Loader, GS_Debug.LogExternalDelegate? Log, int FrameRate) before;         // of a game that runs around it, which gets them back

    /// <summary>
    /// Looked up at each use, so it follows the setting: OnStart puts in the loader of the tests,
    /// OnDestroyed the earlier one.
    /// </summary>
    static IResourceLoad? Resources => CoreSetting.m_kResourceLoader;

    protected override void OnCreated() {
        // Must come before the frame rate below and the changes in OnStart, else the test's own
        // values would be restored at the end.
        before = (CoreSetting.m_kPoolNode, CoreSetting.m_kResourceLoader, GS_Debug.LogExternal, App.FrameRate);
        SceneObject.Add<CoroutineManager>();
        SceneObject.Add<UT_TimeManager>();
        App.FrameRate = 60;
    }

    protected override void OnStart() {
        // The resource manager comes first, then the pool node and the loader, so that both are
        // set when the pool is initialised.
        BundleInit();
        CoreSetting.m_kPoolNode = new SceneObject("Pool").Transform;
        CoreSetting.m_kResourceLoader = ToolHooks.ResourceLoader.Ask(null);
        RD_GfxManager.Instance.Init();
        Pool.Instance.Init();
        // Adds the script stack to each message, so that an error can be traced to the script that
        // raised it.
        GS_Debug.LogExternal = static (kind, message) => Log.Write(kind, $"Lua:{message}\n{LA_LuaManager.Instance.GetLuaStackLog()}");
        RS_JobFileWorker.InitJobSystem();
        PreLoadBundleManager.Instance.DisableSplashScreen();
        Scene.FindObject("SplashScreen")?.Destroy();
    }

    protected override void OnDestroyed() {
        DisposeLoader();
        // Has to run before the settings are restored: it releases through Resources, which would
        // afterwards be a different loader from the one that gave the ids.
        TestUnloadLoadId(LoadId.Count);
        (CoreSetting.m_kPoolNode, CoreSetting.m_kResourceLoader, GS_Debug.LogExternal, App.FrameRate) = before;
    }

    public void BundleInit() => NewResourceManager.Instance.Init();

    protected override void OnUpdate() {
        NewResourceManager.Instance.Update(Time.RealDelta);
        ToolHooks.DeliverLoads.Tell();
        Pool.Instance.UpdateLogic();
        // Comes after the resource manager and the deliveries, so the group is checked against
        // what arrived in this same frame.
        UpdateLoadTest();
        MuliThreadJobWork.Instance.Update();
        NewResourceManager.Instance.UpdateEnd();
    }

    protected override void OnGui() {
        // Centres the first button: a screen of 1920 by 1080 gives x = 860 and y = 490. The second
        // then starts at 610 and the third at 710, right at the second's lower edge.
        float x = (Screen.Width - 200) / 2f, y = (Screen.Height - 100) / 2f;
        if (Gui.Button(new Engine.Maths.Rect(x, y, 200, 100), "Start Load Test")) LoadTest();
        if (Gui.Button(new Engine.Maths.Rect(x, y + 120, 200, 100), "End Load Test")) co?.Stop();
        if (Gui.Button(new Engine.Maths.Rect(x, y + 220, 200, 100), "Unload Button1")) TestUnloadId1();
        string typed = Gui.TextField(new Engine.Maths.Rect(10, 10, 200, 20), "", 25);
        Gui.Label(new Engine.Maths.Rect(10, 40, 300, 20), "当前输入：" + typed);
    }

    // ---- single loads ----

    public void LoadTest() => NewResourceManager.Instance.AsyncLoadAsset("ui_sys_soulpanel.prefab", static handle => {
        // A load that yields no scene object is passed over.
        if (handle.GetAsset<SceneObject>() is not { } panel) return;
        panel.Transform.SetParent(Camera.Main?.Transform);
        panel.Active = true;
    });

    public void TestUnloadId1() => Pool.Instance.DeallocByID(Pool.PrefabType.PT_GFX, loadID1, true);

    public void TestLoadPrefabPool() =>
        LoadId.Add(Pool.Instance.AllocAsyncToSceneNode(Pool.PrefabType.PT_GFX, "ui_sys_deathpaneln.prefab", static (thing, _) => {
        Log.Info($"end loaded prefab pool {Time.Frame}");
        thing?.Transform.SetParent(null);
    }));

    public void TestResManagerLoad() {
        if (Resources is not { } loader) return;
        // The id is noted when the load is asked for, not when it is done, so TestUnloadLoadId may
        // also release one that is still under way.
        LoadId.Add(loader.LoadUObjectToID("head_job_icon_novice_01.png", static id => Log.Info($"end loaded success{id}")));
    }

    /// <summary>The last ones first.</summary>
    public void TestUnloadLoadId(int count) {
        // Stops at whichever runs out first: with 3 ids held and a count of 5, three are released
        // and the rest of the count lapses. Zero or less does nothing.
        for (; count > 0 && LoadId.Count > 0; count--) {
            Resources?.UnLoadUObjectByID(LoadId[^1]);
            Log.Info($"unload asset {LoadId[^1]}");
            LoadId.RemoveAt(LoadId.Count - 1);
        }
    }

    /// <summary>A routine without an end.</summary>
    public IEnumerator UpdateTest() {
        // One load and its release a frame later, before the random rounds begin.
        TestResManagerLoad();
        yield return null;
        TestUnloadLoadId(1);
        while (true) {
            // The upper bound is exclusive, so a round asks for 1 to 5 loads.
            for (int left = Random.Shared.Next(1, 6); left > 0; left--) TestResManagerLoad();
            yield return null;
            // Waits from 0.1 up to just under 1 second, so releases meet loads at different
            // stages.
            yield return Wait.Seconds(0.1f + Random.Shared.NextSingle() * 0.9f);
            // Drawn independently of the number loaded: 5 loads and 2 releases leave 3 more in
            // LoadId for later rounds.
            TestUnloadLoadId(Random.Shared.Next(1, 6));
            yield return null;
        }
    }

    // ---- groups ----

    public void TestLoadGfx() {
        // A loader that is still there is used again; ids of a repeated call are added to those
        // already held.
        _loader ??= new("test");
        _loader.BeginRecord(true);
        // No callback for the single panel; OnFinish below reports for the group.
        foreach (string panel in panels) _loadIdList.Add(Pool.Instance.AllocAsyncToID(Pool.PrefabType.PT_SCENE, panel + ".prefab", null));
        _loader.EndRecord();
        _loader.OnFinish(static _ => Log.Info("load succc s"));
    }

    public IEnumerator TestLoadLoader() {
        yield return null;
        // Takes the place of the loader in the field, which UpdateLoadTest then drives from the
        // next call on.
        _loader = new("Record");
        _loader.BeginRecord(false);
        Log.Info("start load");
        LoadPrefabTest("fx_trigger_magicicemeteor_law_new.prefab");
        LoadPrefabTest("Fx_Trigger_MagicIceMeteor_law_new_High.prefab");
        _loader.EndRecord();
        _loader.BeginRecord(false);                     // a group may be noted in parts
        LoadPrefabTest("Fx_Trigger_MagicIceMeteor_Hmm_New03_High.prefab");
        _loader.EndRecord();
        _loader.OnFinish(static ids => {
            foreach (long id in ids) {
                Log.Info($"{id} Load Finish");
                // An id without an object, or with one of another kind, is logged and then
                // skipped.
                if (Resources?.GetIDObject(id) is not SceneObject thing) continue;
                thing.Transform.SetParent(null);
                thing.Active = true;
            }
            Log.Info($"Record Finish in {Time.Frame}");
        });
    }

    /// <summary>
    /// Names are put in lower case, whatever the caller writes:
    /// "Fx_Trigger_MagicIceMeteor_law_new_High.prefab" is asked for as
    /// "fx_trigger_magicicemeteor_law_new_high.prefab".
    /// </summary>
    public void LoadPrefabTest(string name) => NewResourceManager.Instance.AsyncLoadAsset(name.ToLowerInvariant());

    /// <summary>Tells when the group is complete.</summary>
    public void UpdateLoadTest() => _loader?.Update();

    public void DisposeLoader() {
        _loader?.Dispose();
        // With the field empty, UpdateLoadTest does nothing, a second call here disposes nothing
        // twice, and TestLoadGfx makes a new loader.
        _loader = null;
        foreach (long id in _loadIdList) Pool.Instance.DeallocByID(Pool.PrefabType.PT_SCENE, id, true);
        _loadIdList.Clear();
    }
}
