/*
 * Compares a panel taken from UT_PrefabPoolManager with a fresh copy from a template. The same
 * JSON goes two ways: built into content on disk and loaded by the game's resource manager, and
 * parsed directly. The loader, pool node and folders must be set before the pool is used. The
 * first load is waited for, so that the later calls find a panel in the pool. Static settings and
 * the temporary folder are cleared at the end.
 */
using Builder;
using Client.Content;
using Client.Game;
using Engine;
using Engine.Assets;
using Engine.Scenes;
using Engine.UI;
using Vexmoor;
using Vexmoor.Base;
using Kind = Client.Content.UT_PrefabPoolManager.PrefabType;

namespace Bench;

/// <summary>Panels that open again and again.</summary>
public static class PanelBench {
    const int RowCount = 30;

    [Bench("ui/panels", "a panel with 30 rows, which fades in, comes out of the pool and goes back, beside a new copy that is destroyed")]
    public static void Open(BenchReport report) {
        string folder = Directory.CreateTempSubdirectory("bench").FullName;
        App.Start(new AppOptions { Mode = AppMode.Headless, PersistentFolder = folder + "/user" });
        try {
            Directory.CreateDirectory(folder + "/VFS");
            Directory.CreateDirectory(folder + "/in/game");
            File.WriteAllText(folder + "/in/game/panel.object.json", Panel());
            // Turns the panel's source into content that the resource manager can load. The
            // folders for it have to exist, and SetFolders must name the same place before Init.
            new ContentBuild(folder + "/in", folder, folder + "/cache", "", static _ => { }).Run();
            RuntimeConst.SetFolders(folder + "/VFS", folder + "/patch");
            NewResourceManager.Instance.Init();
            CoreSetting.m_kResourceLoader = UT_ResourceLoadManager.Instance;
            CoreSetting.m_kPoolNode = new SceneObject("idle") { Active = false }.Transform;
            var pool = UT_PrefabPoolManager.Instance;
            pool.Init();
            var canvas = new SceneObject("canvas").Add<Canvas>().Transform;
            var template = Asset.Parse<ObjectTemplate>(Panel());

            long open = 0;
            // The pool reports the id through this; 0 means that no answer has come yet.
            Action<long> opened = id => open = id;
            pool.AllocAsyncToID(Kind.PT_UI, "panel.prefab", opened, canvas);
            // Loading takes several frames and nothing else drives it here, so the managers are
            // updated by hand. The limit of 10,000 frames ends the wait if no id comes.
            for (int frames = 0; open == 0 && frames < 10000; frames++) {
                NewResourceManager.Instance.Update(0);
                pool.UpdateLogic();
                App.RunFrames(1);
            }
            // Catches both no answer, 0, and a negative id.
            if (open <= 0) throw new InvalidOperationException("The panel doesn't come");
            // Puts the first panel back, so that Pooled times reuse and not the load.
            pool.DeallocByID(Kind.PT_UI, open, false);
            int Pooled() {
                pool.AllocAsyncToID(Kind.PT_UI, "panel.prefab", opened, canvas);
                pool.UpdateLogic();
                // Relies on the callback having run within the one UpdateLogic, and on the panel
                // being the first child of canvas. The count should be 30, as in New.
                int rows = canvas.Child(0).ChildCount;
                pool.DeallocByID(Kind.PT_UI, open, false);
                return rows;
            }
            int New() {
                var made = template.Instantiate(canvas);
                int rows = made.Transform.ChildCount;
                // Destroyed at once, so that its cost falls within the time and no copies gather
                // under canvas.
                made.DestroyNow();
                return rows;
            }
            report.Compare("out of the pool", Pooled, "new", New);
            report.Allocated("out of the pool, with a frame", () => {
                Pooled();
                App.RunFrames(1);
            });
            report.Allocated("new", () => New());

            // Left open on purpose: the next figure is for frames with the panel in view.
            pool.AllocAsyncToID(Kind.PT_UI, "panel.prefab", opened, canvas);
            pool.UpdateLogic();
            report.Allocated("a frame with it open", static () => App.RunFrames(1));
            pool.UnInit();
            NewResourceManager.Instance.Uninit();
        } finally {
            (CoreSetting.m_kResourceLoader, CoreSetting.m_kPoolNode) = (null, null);
            // The user folder of the app lies within folder, so the app stops before it is
            // deleted.
            App.Stop();
            Directory.Delete(folder, true);
        }
    }

    /// <summary>
    /// The panel as JSON: one root, and 30 rows with two children each, 91 objects. OnEnable starts
    /// the fade, so it runs again whenever the panel is enabled. The trigger names its target as
    /// #panel, so that and the id must change together. Rows are 18 high and 20 apart, from 300 for
    /// row 0 down to -280 for row 29.
    /// </summary>
    static string Panel() => $$"""
        { "id": "panel", "name": "Panel", "components": [
            { "type": "UIRect", "sizeDelta": [640, 720] }, { "type": "UIGroup" }, { "type": "Image" },
            { "type": "UIAnimatorAlpha", "initAlpha": 0, "animationLength": 0.12 }, { "type": "UIAnimatorTotalCommander" },
            { "type": "UIAnimationCommonTrigger", "triggerList": [ { "triggerType": "OnEnable", "uiTotalCommanderList": [ { "uiTotalCommander": "#panel" } ] } ] } ],
          "children": [ {{string.Join(", ", Enumerable.Range(0, RowCount).Select(static row => $$"""
            { "name": "Row {{row}}", "components": [ { "type": "UIRect", "anchoredPosition": [0, {{300 - row * 20}}], "sizeDelta": [600, 18] }, { "type": "Image" }, { "type": "Button" } ],
              "children": [
                { "name": "Name", "components": [ { "type": "UIRect" }, { "type": "Label", "text": "Row {{row}}" } ] },
                { "name": "Mark", "components": [ { "type": "UIRect" }, { "type": "Image", "colour": "#FFB45A" } ] } ] }
            """))}} ] }
        """;
}
