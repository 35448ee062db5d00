/*
 * Builds a map for the tests: a view, its object pool, a player and a resource loader that answers
 * with fixed pictures. The constructor registers the loader, creates the view, gives the manager
 * its resources and then calls SetUp; a test changes objects and calls Frame to have them drawn.
 * View and pool live in the singleton manager under Number, so stages must follow one another, and
 * Dispose has to take both out again.
 */
using System.Numerics;
using Engine;
using Engine.Assets;
using Engine.Graphics;
using Engine.Maths;
using Engine.Scenes;

namespace Client.Hud;

/// <summary>Maps of a world of 100 x 100 metres, whose picture has 1,024 pixels a side. Icons have 20 x 20 pixels, letters 10 x 20.</summary>
sealed class MapStage : HUD_IResLoader, IDisposable {
    public const ulong Number = 7;
    public readonly MapObjMgr Manager = MapObjMgr.singleton;
    public readonly MapObjectPool Pool;
    public readonly MapView View;
    public readonly Transform Player = new SceneObject("Player").Transform;
    readonly Sprite icon = new(new Texture2D(20, 20));
    readonly Texture2D picture = new(64, 64);

    public MapStage(MapViewType type = MapViewType.MiniMap) {
        HUD_DisplayMgr.singleton.SetResLoader(this);
        View = Manager.CreateMapView(Number);
        var style = Asset.Parse<MTextConfigData>("""{ "type": "MTextConfigData", "fontSize": 20, "textUIOffset": [0, 5, 0] }""");
        style.Name = "MapTxt";
        var material = new Material(Shader.Find("UI/Default"));
        Manager.InitResources(new() { fileList = [style, new MNameToFontList { Name = "NameToFontList" }] }, material, material);
        Pool = Manager.GetOrCreateMapObjectPool(Number);
        Manager.CurrentPlayer = Player;
        SetUp(type);
    }

    /// <summary>All that scripts say to a new view.</summary>
    public void SetUp(MapViewType type = MapViewType.MiniMap) {
        View.BindObjectPool(Pool);
        View.SetViewType((int)type);
        View.SetViewSize(212, 212);
        View.SetContentSize(212, 212);
        View.SetBg("picture.png", "");
        // The camera sees 100 metres on 1,024 pixels, so a metre is 10.24 pixels; the places that
        // tests expect rest on this.
        View.SetMapCameraInfo(new(0, 100, 0), Quaternion.Euler(90, 0, 0), Matrix4.Orthographic(-50, 50, -50, 50, 0.3f, 1000), 1024, 1024, 50, 1, 0);
        View.SetActive(true);
        Frame();                                        // sprites that are new come with the next one
    }

    public void Frame() => Manager.Update(0);

    /// <summary>The middle of each icon, in the order in which they are drawn.</summary>
    public Vector2[] Icons {
        get {
            var corners = View.Renderer!.SpriteMesh!.GetMeshVertexData().Vertices;
            var middles = new Vector2[corners.Length / 4];
            for (int i = 0; i < middles.Length; i++) {
                // Corners 0 and 2 of a quad lie opposite each other, so half their sum is the
                // middle.
                var (from, to) = (corners[i * 4], corners[i * 4 + 2]);
                middles[i] = new((from.X + to.X) / 2, (from.Y + to.Y) / 2);
            }
            return middles;
        }
    }

    /// <summary>"late.png" comes when this is called.</summary>
    public Action? Bring { get; private set; }
    /// <summary>Or it can't come.</summary>
    public Action? Lose { get; private set; }

    /// <summary>
    /// Calls back before it returns, except for late.png, so the caller has no handle yet when the
    /// callback runs. A callback with null means that the load failed, as for missing.png and names
    /// that end in .asset.
    /// </summary>
    public HUD_IResHandle Load(string dataLocation, Action<EngineObject?>? callback) {
        if (dataLocation == "late.png") {
            // Each request for late.png makes a new delegate, so a test can compare Bring to see
            // whether the picture was asked for again.
            Bring = () => callback?.Invoke(picture);
            Lose = () => callback?.Invoke(null);
        } else if (dataLocation == "picture.png") callback?.Invoke(picture);
        else callback?.Invoke(dataLocation == "missing.png" || dataLocation.EndsWith(".asset", StringComparison.Ordinal) ? null : icon);
        return new UI_HUDResHandle();
    }

    public void UnLoad(HUD_IResHandle handle) { }

    public void Dispose() {
        Manager.DestroyMapView(Number);
        Manager.DestroyMapObjectPool(Number);
        Manager.CurrentPlayer = null;
        HUD_DisplayMgr.singleton.SetResLoader(null);
    }
}
