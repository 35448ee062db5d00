/*
 * Makes, for each colour lightmap of the current scene, a render texture and a plain texture of
 * the same size when enabled, and destroys them when disabled.
 */
using Engine;
using Engine.Graphics;
using Engine.Scenes;

namespace Vexmoor.CustomScene.Runtime.Tests;

/// <summary>Copies the lightmaps of the scene into textures with full precision, where developers can look at them.</summary>
public sealed class LightmapVisualizer : Component {
    public RenderTexture[] renderTextures = [];
    public Texture2D[] textures = [];

    protected override void OnEnabled() {
        // Entries without a Texture2D drop out, so index i here need not be the scene's own
        // lightmap index.
        Texture2D[] lightmaps = [.. SceneEnvironment.Current.Lightmaps.Select(static l => l.Colour).OfType<Texture2D>()];
        renderTextures = [.. lightmaps.Select(static l => new RenderTexture(l.Width, l.Height, TextureFormat.Rgba32Float))];
        textures = [.. lightmaps.Select(static l => Texture2D.OnGpu(l.Width, l.Height, TextureFormat.Rgba32Float, linear: true))];
        for (int i = 0; i < lightmaps.Length; i++) {
            CommandList.Now.Blit(lightmaps[i], renderTextures[i]);
            // Both sides have the same size and format; the change of format was done by the blit.
            CommandList.Now.Copy(renderTextures[i], textures[i]);
            textures[i].FetchPixels();
        }
    }

    protected override void OnDisabled() {
        foreach (var texture in renderTextures) texture.DestroyNow();
        foreach (var texture in textures) texture.DestroyNow();
        (renderTextures, textures) = ([], []);
    }
}
