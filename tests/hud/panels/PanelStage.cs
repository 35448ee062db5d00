/*
 * Gives the panel managers all they need to run without content files: a camera, a canvas, a
 * player, a template and a loader that serves objects from a dictionary. Nothing that is loaded
 * comes by itself: the loader queues each answer, and Arrive hands them out. A test therefore
 * makes the stage, starts the managers, calls Arrive, adds panels and runs Frame before it reads
 * what was drawn. The managers and the loader are static, so Dispose has to clear them for the
 * next test.
 */
using System.Numerics;
using System.Reflection;
using Client.Hud;
using Client.Stage;
using Engine;
using Engine.Assets;
using Engine.Graphics;
using Engine.Scenes;
using Engine.UI;
using HUD.Font;
using Vexmoor.Base;

namespace HUDUber;

/// <summary>Panels before a camera that looks along Z, on a canvas of 1000 x 1000. The player stands where panels have their own size.</summary>
sealed class PanelStage : IDisposable {
    public const int Sign = 1;                          // plate 1, row 2, picture 3, words 4, button 5

    public readonly Camera Eye = new SceneObject("Eye") { Tag = "MainCamera" }.Add<Camera>();
    /// <summary>
    /// What the loader finds, by path. A test may exchange or remove entries, but only before they
    /// are asked for; a missing path is answered with null.
    /// </summary>
    public readonly Dictionary<string, EngineObject> Files = [];
    /// <summary>
    /// Answers not yet given, in the order they were asked for.
    /// </summary>
    readonly List<Action> waiting = [];

    public PanelStage() {
        (Eye.FieldOfView, Eye.Aspect) = (90, 1);
        var canvas = new SceneObject("Canvas").Add<Canvas>();
        canvas.Mode = CanvasMode.World;
        var rect = (UIRect)canvas.Transform;
        rect.Size = new(1000);
        var world = LC_WorldManager.Instance;
        (world.m_kUIHUDNode, world.m_kMainCamera) = (rect, Eye);
        world.SetPlayer(At(0, 0, 10));

        Files["background"] = new Sprite(new Texture2D(4, 4, TextureFormat.Astc4x4));
        Files["sign"] = Template();
        // The paths in here have to match keys of Files, or the template and the background come
        // as null.
        Files["meshuiconfig.asset"] = new MeshUIConfig {
            transparentBgPath = "background", baseFov = 90, baseScale = 10,
            prefabs = [new() { index = Sign, path = "sign" }], material = new(Shader.Find("Sprite"))
        };
        Files["sdftextconfig.asset"] = new SDFTextConfig();
        Files["meshuianimconfig.asset"] = new MeshUIAnimConfig();
        var font = new SdfFont();
        font.Init(Asset.BuiltIn<Engine.UI.Font>("Fonts/Default")!, default);
        Files["sdf font.asset"] = font;
        // The proxy made here derives from Loader and implements the interface, so the same object
        // can be cast to either. It is built without arguments, which is why the stage is set
        // afterwards.
        CoreSetting.m_kResourceLoader = DispatchProxy.Create<IResourceLoad, Loader>();
        ((Loader)CoreSetting.m_kResourceLoader).Stage = this;
    }

    public static MeshUIManager Manager => MeshUIManager.Instance;
    public static MeshUIJobManager Jobs => MeshUIJobManager.Instance;

    public static Sprite Picture(string name, int width = 40, Vector4 border = default) {
        var sprite = new Sprite(new Texture2D(width, 40, TextureFormat.Astc4x4)) { Name = name };
        typeof(Sprite).GetProperty(nameof(Sprite.Border))!.SetValue(sprite, border);     // else only content files say it
        return sprite;
    }

    /// <summary>
    /// Builds the sign as a tree: the plate holds the row, and the row holds picture, words and
    /// button. They are added in the order in which the tests expect their quads, so another order
    /// here would shift the vertices they read.
    /// </summary>
    static SceneObject Template() {
        var root = new SceneObject("Sign");
        // Six, as the numbers of the nodes run from 0 to 5 and the five nodes below take 1 to 5.
        var panel = root.Add<HUDPrefabScriptPanel>().m_kPanel;
        (panel.m_iChildCount, panel.m_kScaleRange) = (6, new(0.5f, 2));
        var plate = new SceneObject("Plate", root.Transform);
        var back = plate.Add<HUDPrefabScriptImage>().m_kImage;
        back.m_iNodeIdx = 1;
        back.m_bUseChildSize = true;
        // Paddings count for both sides together: a row 100 wide makes a plate of 120, not 140.
        back.m_iHorizontalPadding = 20;
        back.m_iVerticalPadding = 10;
        back.MainSprite.m_kSprite = Picture("plate");
        var row = new SceneObject("Row", plate.Transform);
        var line = row.Add<HUDPrefabScriptLayout>().m_kLayout;
        (line.m_iNodeIdx, line.m_eLayoutType, line.m_bAdjustSize, line.m_fSpacing) = (2, Layout.LayoutType.Horizontal, true, 5);
        line.m_kPivot = line.m_kAnchor = new(0.5f);
        Image Add(int number, string name, bool isButton) {
            var image = new SceneObject(name, row.Transform).Add<HUDPrefabScriptImage>().m_kImage;
            (image.m_iNodeIdx, image.m_kRect, image.m_bClickable, image.MainSprite.m_kSprite) = (number, new(0, 0, 30, 30), isButton, Picture(name));
            return image;
        }
        Add(3, "picture", false);
        var words = new SceneObject("Words", row.Transform).Add<HUDPrefabScriptText>().m_kText;
        (words.m_iNodeIdx, words.m_iFontSize, words.m_kStrText, words.m_kRect) = (4, 20, "Fish", new(0, 0, 0, 20));
        Add(5, "button", true);
        return root;
    }

    public static Transform At(float x, float y, float z) {
        var at = new SceneObject("Place").Transform;
        at.Position = new(x, y, z);
        return at;
    }

    /// <summary>What has been asked for comes.</summary>
    public void Arrive() {
        // An answer may ask for more, which joins the end of the list and is also given before
        // this returns. Each is taken out before it runs, so none is given twice.
        while (waiting.Count > 0) {
            var next = waiting[0];
            waiting.RemoveAt(0);
            next();
        }
    }

    public static void Frame(int count = 1) {
        for (int i = 0; i < count; i++) {
            // The job is started and finished within one frame, so its results can be read as soon
            // as this returns.
            Manager.UpdateJob();
            Manager.FinishJob();
        }
    }

    public void Dispose() {
        MeshUIUtils.UnInitMeshuiMgr();
        CoreSetting.m_kResourceLoader = null;
    }

    class Loader : DispatchProxy {
        public PanelStage Stage = null!;
        /// <summary>
        /// An id is the place in this list, so a path asked for twice has two ids.
        /// </summary>
        readonly List<EngineObject?> loaded = [];

        protected override object? Invoke(MethodInfo? method, object?[]? args) {
            // The argument is a boxed long and must be unboxed as one before it can become an
            // index.
            if (method!.Name is "GetIDObject" or "GetIDObjectByType") return loaded[(int)(long)args![0]!];
            var found = Stage.Files.GetValueOrDefault((string)args![0]!);
            loaded.Add(found);
            long id = loaded.Count - 1;
            // The callback is the last argument and takes either the id or the object itself. It
            // only runs in Arrive, after the caller has received its id.
            Stage.waiting.Add(() => { if (args[^1] is Action<long> byId) byId(id); else ((Action<EngineObject?>)args[^1]!)(found); });
            return id;
        }
    }
}
