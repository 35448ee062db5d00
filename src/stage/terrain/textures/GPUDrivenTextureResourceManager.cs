using Engine;
using Engine.Graphics;

namespace Vexmoor.GPUDrivenTerrain;

/// <summary>Owns the textures that a terrain has copied out of its package.</summary>
public sealed class GPUDrivenTextureResourceManager : IDisposable {
    readonly Dictionary<int, Texture2D> indexTextures = [];
    readonly Dictionary<GPUDrivenTextureType, List<Texture2D>> typeTextures = [];

    /// <summary>The copy of the texture with this place in the package.</summary>
    public bool TryGetIndexTexture(int index, out Texture2D? texture) => indexTextures.TryGetValue(index, out texture);

    public void AddTexture(int index, Texture2D texture) => indexTextures[index] = texture;

    public void AddTexture(GPUDrivenTextureType type, Texture2D texture) {
        if (!typeTextures.TryGetValue(type, out var textures)) typeTextures.Add(type, textures = []);
        textures.Add(texture);
    }

    public void ReleaseTexturesByType(GPUDrivenTextureType type) {
        if (!typeTextures.TryGetValue(type, out var textures)) return;
        ReleaseTextures(textures);
        textures.Clear();
    }

    public static void ReleaseTextures(IEnumerable<Texture2D?> textures) { foreach (var texture in textures) texture.DestroyNow(); }

    public void Dispose() {
        ReleaseTextures(indexTextures.Values);
        indexTextures.Clear();
        foreach (var textures in typeTextures.Values) ReleaseTextures(textures);
        typeTextures.Clear();
    }

    /// <summary>
    /// An equal texture that outlives the package, with its pixels when those can be read, unless only the GPU wants them.
    /// The package, which is about to go, has them on the GPU alone from then on.
    /// </summary>
    public static Texture2D CopyTexture(Texture2D texture, bool isForGpu = false) {
        var copy = Texture2D.OnGpu(texture.Width, texture.Height, texture.Format, texture.MipCount, texture.IsLinear);
        copy.Name = texture.Name + "_Copied";
        copy.Filter = texture.Filter;
        (copy.WrapU, copy.WrapV) = (texture.WrapU, texture.WrapV);
        copy.Anisotropy = texture.Anisotropy;
        copy.MipBias = texture.MipBias;
        CommandList.Now.Copy(texture, copy);
        if (!texture.IsReadable) return copy;
        if (!Gpu.IsPresent) copy.KeepPixels(texture.Pixels.Span);
        else if (isForGpu) texture.DropPixels();
        else copy.TakePixels(texture);
        return copy;
    }
}
