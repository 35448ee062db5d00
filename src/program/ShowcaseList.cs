using System.Collections;
using System.Numerics;
using Client.Game;
using Client.Scripts;
using Client.Showcase;
using Client.UI;
using Engine;
using Engine.Assets;
using Engine.Inputs;
using Engine.Maths;
using Engine.Scenes;
using Engine.UI;

namespace Client;

/// <summary>
/// F1 brings up the list of all showcases, and of the game itself, wherever one is; Escape leads from a showcase back to the game. For makers: a game in the
/// hands of players has it only when it is started so.
/// </summary>
public sealed class ShowcaseList : Component {
    const string Folder = "showcase/", SceneEnding = ".scene", OfTools = Folder + "tools";
    const float ButtonWidth = 394, RowHeight = 56, Gap = 12, Top = 120, Edge = 40;

    static SceneObject? panel;

    string game = "";
    bool isAway, wasPlayed;                             // a showcase has taken the place of the game; whoever played then goes on past the title

    /// <summary>It lies over the page.</summary>
    public static bool IsOpen => panel.Alive();

    /// <summary>It stays, whatever scene is opened.</summary>
    public static void Start(string game) => new SceneObject("Showcases") { Scene = Scene.Persistent }.Add<ShowcaseList>().game = game;

    protected override void OnUpdate() {
        var strokes = TextInput.Strokes;
        for (int i = 0; i < strokes.Count; i++) {
            if (strokes[i].Key == Key.F1) { if (panel.Alive()) Close(); else Open(); }
            else if (strokes[i].Key == Key.Escape && panel.Alive()) Close();
            else if (strokes[i].Key == Key.Escape && isAway && !TextInput.IsOn && Scene.Find<UIWindow>() == null) StartRoutine(Take(game));
        }
    }

    /// <summary>Takes the place of what was there. A game that runs ends first, with the town and all that it has changed in it.</summary>
    IEnumerator Take(string scene) {
        if (GameMain.Instance is { } running) {
            if (running.IsShown) wasPlayed = OfGame("IsPlayed")?.Ask<bool>() == true;
            isAway = scene != game;
            running.EndGame();
            foreach (var left in Scene.All.ToArray()) if (Scene.Unload(left) is { } end) yield return end;
            (Time.Scale, Cursor.Locked, Cursor.Visible) = (1, false, true);
            yield return Asset.UnloadUnused();
        }
        Scene.Load(scene);
        if (isAway || !wasPlayed) yield break;
        while (GameMain.Instance is { IsShown: false }) yield return null;
        OfGame("GoOn")?.Run();
    }

    static LuaFunction? OfGame(string name) => LA_LuaManager.Instance.GetGlobalPath<LuaFunction>("Launch." + name);

    void Close() {
        panel.Destroy();
        panel = null;
        TextInput.HasAllKeys = false;
    }

    void Open() {
        var scenes = new List<string> { game };
        foreach (var bundle in Bundle.All)
            if (bundle.HasScene && bundle.Name.StartsWith(Folder, StringComparison.Ordinal) && bundle.Name.EndsWith(SceneEnding, StringComparison.Ordinal)
                && (ToolAccess.IsOn || !bundle.Name.StartsWith(OfTools, StringComparison.Ordinal)))
                scenes.Add(bundle.Name[..^SceneEnding.Length]);

        // Side by side on a screen, and as wide as a phone that is held upright.
        bool isTall = Screen.Height > Screen.Width;
        int columns = isTall ? 2 : 3, rows = (scenes.Count + columns - 1) / columns;
        var size = new Vector2(2 * Edge + columns * (ButtonWidth + Gap) - Gap, Top + rows * (RowHeight + Gap) - Gap + Edge);
        var canvas = new SceneObject("List", Transform).Add<Canvas>();
        panel = canvas.SceneObject;
        TextInput.HasAllKeys = true;
        (canvas.ReferenceSize, canvas.SortingOrder) = (isTall ? size + new Vector2(2 * Edge) : new(1920, Math.Max(1080, size.Y + 2 * Edge)), 20000);
        var shade = new SceneObject("Shade", canvas.Transform).Add<Image>();
        shade.Colour = Pieces.Night with { A = 0.6f };
        shade.Rect.Fill();
        shade.SceneObject.Add<PointerTrigger>().On(PointerEventKind.Click).Add(_ => Close());

        var plate = Pieces.Plate(canvas.Transform, Pieces.Ink, "Panel");
        plate.Rect.Size = size;
        plate.SceneObject.Add<Appear>();
        Pieces.Text(plate.Transform, "Showcases 展示", 44).Rect.At(Edge, 28, 600, 64);
        Pieces.Text(plate.Transform, "F1", 20, Pieces.Quiet, TextAlign.Right | TextAlign.Middle).Rect.At(size.X - Edge - 100, 28, 100, 64);
        for (int i = 0; i < scenes.Count; i++) {
            string scene = scenes[i], name = scene[(scene.LastIndexOf('/') + 1)..];
            var button = Pieces.Control<Button>(plate.Transform, i == 0 ? "<b>The game 游戏</b>" : char.ToUpperInvariant(name[0]) + name[1..]);
            button.Rect().At(Edge + i % columns * (ButtonWidth + Gap), Top + i / columns * (RowHeight + Gap), ButtonWidth, RowHeight);
            button.Clicked.Add(() => {
                Close();
                StartRoutine(Take(scene));
            });
        }
        plate.SceneObject.Add<KeyboardFocus>();
    }
}
