using Client.Content;
using Engine;
using Engine.Maths;
using Engine.UI;

namespace Client.Showcase;

/// <summary>What the resource manager is doing: requests, assets, bundles with their users, and the time it takes.</summary>
public sealed class LoadingPanel {
    const int Lines = 8;

    readonly Dictionary<ulong, string> names = [];
    readonly List<BundleLoader> loaders = [];
    Rect place = new(24, 24, 290, 0);
    GuiStyle? number, small, title;
    float slowest, speed;

    /// <summary>Inside OnGui.</summary>
    public void Draw(float speed) {
        this.speed = speed;
        if (number == null) {
            title = new(GuiStyle.Label) { Bold = true };
            title.Normal.Text = Colour.Parse("#FFB45A");
            small = new(GuiStyle.Label) { FontSize = 14 };
            small.Margin.Top = small.Margin.Bottom = small.Padding.Top = small.Padding.Bottom = 0;
            number = new(small) { Align = Align.MiddleRight };
        }
        place = Pieces.Window(71, place, Content, "What is being loaded", minWidth: 290);
    }

    void Content(int id) {
        var (resources, assets) = (NewResourceManager.Instance, AssetLoader.Instance);
        var (milliseconds, started) = assets.LastStart;
        slowest = Math.Max(slowest * 0.995f, (float)milliseconds);
        Row("Speed (Up, Down)", $"{speed:0} m/s");
        Row("Requests", $"{resources.GetActiveHandleCount():N0}");
        Row("  waiting, on their way", $"{assets.PendingCount:N0}, {assets.LoadingCount:N0}");
        Row("Idle copies", $"{PrefabPoolManager.Instance.GetTotalPoolSize(PrefabType.PT_DEFAULT):N0}");
        Row("Assets", $"{assets.Elements.Count:N0}");
        Row("  about to go", $"{assets.ReleasedCount:N0}");
        Row("Starting loads takes", $"{slowest:0.00} ms");
        Gui.Label("Bundles and their users", title);
        Learn(assets);
        loaders.Clear();
        loaders.AddRange(BundleLoaderDependency.Instance.Loaders);
        int all = loaders.Count;
        loaders.RemoveAll(loader => !names.ContainsKey(loader.BundleHash));          // those that nobody can name are counted
        loaders.Sort(static (a, b) => a.Refs != b.Refs ? b.Refs.CompareTo(a.Refs) : a.BundleHash.CompareTo(b.BundleHash));
        for (int i = 0; i < Math.Min(Lines, loaders.Count); i++) {
            var loader = loaders[i];
            Row(names[loader.BundleHash], loader.IsAllDone ? $"{loader.Refs}" : "…");
        }
        if (all > Lines) Gui.Label($"and {all - Math.Min(Lines, loaders.Count)} more", small);
        Gui.DragWindow();
    }

    void Row(string name, string value) {
        using var row = Gui.Row();
        Gui.Label(name, small);
        Gui.Space();
        Gui.Label(value, number);
    }

    // Bundles go by keys; the paths of assets tell which they are.
    void Learn(AssetLoader assets) {
        foreach (var element in assets.Elements) {
            string stem = Path.GetFileNameWithoutExtension(element.AssetPath);
            if (!names.TryAdd(MurmurHash.GetLowerHashCode(stem + "_prefab"), stem)) continue;
            names.TryAdd(MurmurHash.GetLowerHashCode(stem + "_mesh"), stem + ", shape");
        }
        foreach (string material in new[] { "painted", "lit-window", "lantern" })
            names.TryAdd(MurmurHash.GetLowerHashCode(material + "_mat"), material + ", material");
        names.TryAdd(MurmurHash.GetLowerHashCode("tqshaders"), "shaders");
        names.TryAdd(MurmurHash.GetLowerHashCode("tqfonts"), "fonts");
    }
}
