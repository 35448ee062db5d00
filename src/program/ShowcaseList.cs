using System.Numerics;
using Client.Showcase;
using Engine;
using Engine.Assets;
using Engine.Inputs;
using Engine.Maths;
using Engine.Scenes;
using Engine.UI;

namespace Client;

/// <summary>F1 brings up the list of all showcases, and of the game itself, wherever one is.</summary>
public sealed class ShowcaseList : Component {
    const string Folder = "showcase/", SceneEnding = ".scene";
    const float Width = 880, RowHeight = 56, Gap = 12, Top = 120, Edge = 40;

    string game = "";
    SceneObject? panel;

    /// <summary>It stays, whatever scene is opened.</summary>
    public static void Start(string game) => new SceneObject("Showcases") { Scene = Scene.Persistent }.Add<ShowcaseList>().game = game;

    protected override void OnUpdate() {
        var strokes = TextInput.Strokes;
        for (int i = 0; i < strokes.Count; i++) {
            if (strokes[i].Key == Key.F1) { if (panel.Alive()) Close(); else Open(); }
            else if (strokes[i].Key == Key.Escape) Close();
        }
    }

    void Close() {
        panel.Destroy();
        panel = null;
    }

    void Open() {
        var scenes = new List<string> { game };
        foreach (var bundle in Bundle.All)
            if (bundle.HasScene && bundle.Name.StartsWith(Folder, StringComparison.Ordinal) && bundle.Name.EndsWith(SceneEnding, StringComparison.Ordinal)) scenes.Add(bundle.Name[..^SceneEnding.Length]);

        var canvas = new SceneObject("List", Transform).Add<Canvas>();
        panel = canvas.SceneObject;
        (canvas.ReferenceSize, canvas.SortingOrder) = (new(1920, 1080), 20000);
        var shade = new SceneObject("Shade", canvas.Transform).Add<Image>();
        shade.Colour = Pieces.Night with { A = 0.6f };
        shade.Rect.Fill();
        shade.SceneObject.Add<PointerTrigger>().On(PointerEventKind.Click).Add(_ => Close());

        int rows = (scenes.Count + 1) / 2;
        var plate = Pieces.Plate(canvas.Transform, Pieces.Ink, "Panel");
        plate.Rect.Size = new(Width, Top + rows * (RowHeight + Gap) - Gap + Edge);
        plate.SceneObject.Add<Appear>();
        Pieces.Text(plate.Transform, "Showcases 展示", 44).Rect.At(Edge, 28, 600, 64);
        Pieces.Text(plate.Transform, "F1", 20, Pieces.Quiet, TextAlign.Right | TextAlign.Middle).Rect.At(Width - Edge - 100, 28, 100, 64);
        float half = (Width - 2 * Edge - Gap) / 2;
        for (int i = 0; i < scenes.Count; i++) {
            string scene = scenes[i], name = scene[(scene.LastIndexOf('/') + 1)..];
            var button = Pieces.Control<Button>(plate.Transform, i == 0 ? "<b>The game 游戏</b>" : char.ToUpperInvariant(name[0]) + name[1..]);
            button.Rect().At(Edge + i % 2 * (half + Gap), Top + i / 2 * (RowHeight + Gap), half, RowHeight);
            button.Clicked.Add(() => {
                Close();
                Scene.Load(scene);
            });
        }
    }
}
