using Engine.Graphics;
using Engine.Native;
using Engine.Scenes;
using Engine.UI;

namespace Engine.Videos;

/// <summary>Shows the picture of a player on what its object has: an image of the interface, else a renderer, else the whole picture of a camera.</summary>
public sealed unsafe partial class VideoDisplay : Component {
    static readonly ValueName image = "_MainTex";
    static readonly List<VideoDisplay> onCameras = [];
    static Texture2D? black;

    NativeArray<int> sight;                             // the last frame in which a view saw the renderer
    Renderer? watched;

    /// <summary>None: the one on its own object.</summary>
    [Stored] public VideoPlayer? Player { get; set; }
    /// <summary>Shown until there is a picture. None: black.</summary>
    [Stored] public Texture? Before { get; set; }
    /// <summary>From 0 to 1; renderers don't mind it.</summary>
    [Stored] public float Alpha { get; set => field = float.IsNaN(value) ? 1 : Math.Clamp(value, 0, 1); } = 1;

    VideoPlayer? Source => Player.Alive() ? Player : SceneObject.Get<VideoPlayer>();

    Texture Shown {
        get {
            if (Source?.Shown is { } picture) return picture;
            if (Before.Alive()) return Before;
            if (!black.Alive()) {
                black = new(1, 1) { Name = "Black" };
                black.SetPixel(0, 0, Colour.Black);
                black.Upload();
            }
            return black;
        }
    }

    /// <inheritdoc/>
    protected override void OnEnabled() {
        if (SceneObject.Get<RawImage>() != null) return;
        if (SceneObject.Get<Renderer>() is { } renderer) Watch(renderer); else onCameras.Add(this);
    }

    /// <inheritdoc/>
    protected override void OnDisabled() {
        onCameras.Remove(this);
        Unwatch();
    }

    void Unwatch() {
        if (watched == null) return;
        Camera.Revealing -= CatchUp;
        if (watched.Alive()) watched.SeenAt = null;
        watched = null;
        sight.Dispose();
    }

    // Whoever else watches it already goes on.
    void Watch(Renderer renderer) {
        if (renderer.SeenAt != null) return;
        sight = new(1);
        sight[0] = Engine.Time.Frame;
        (watched = renderer).SeenAt = sight.Pointer;
        Camera.Revealing += CatchUp;
    }

    void CatchUp() {
        if (sight[0] != Engine.Time.Frame || !watched.Alive()) return;
        Source?.CatchUp();
        watched.Values.SetTexture(image, Shown);
    }

    /// <inheritdoc/>
    protected override void OnLateUpdate() {
        if (!watched.Alive()) Unwatch();                // another one may take its place
        Source?.Tell(watched == null || Engine.Time.Frame - sight[0] <= 2);
        if (SceneObject.Get<RawImage>() is { } raw) (raw.Texture, raw.Colour) = (Shown, raw.Colour with { A = Alpha });
        else if (SceneObject.Get<Renderer>() is { } renderer) renderer.Values.SetTexture(image, Shown);
    }

    /// <summary>The film keeps its shape; what is left at the edges is black.</summary>
    internal static void Cover(Camera camera) {
        foreach (var display in onCameras) {
            if (display.SceneObject != camera.SceneObject || display.Alpha <= 0) continue;
            var shown = display.Shown;
            float wide = shown == black ? 1 : (float)shown.Width / shown.Height * camera.PixelHeight / Math.Max(1, camera.PixelWidth);
            float width = Math.Min(1, wide), height = Math.Min(1, 1 / wide);
            float side = (1 - width) / 2, edge = (1 - height) / 2;
            var (dark, light) = (Colour.Black with { A = display.Alpha }, Colour.White with { A = display.Alpha });
            if (side > 0) { camera.Cover(null, dark, new(0, 0, side, 1)); camera.Cover(null, dark, new(1 - side, 0, side, 1)); }
            if (edge > 0) { camera.Cover(null, dark, new(0, 0, 1, edge)); camera.Cover(null, dark, new(0, 1 - edge, 1, edge)); }
            camera.Cover(shown, light, new(side, edge, width, height));
        }
    }

    internal static void Forget() {
        onCameras.Clear();
        black = null;
    }
}
