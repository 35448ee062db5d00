/*
 * Pairs textures with their short paths by index; the constructor keeps the given array itself and
 * makes a path array of equal length.
 */
using Engine;
using Engine.Graphics;

namespace Client.Stage;

/// <summary>Textures, and what files call them.</summary>
[Stored]
public sealed partial class TextureArrayWrapper {
    public string[] textureShortPath = [];
    public Texture?[] textures = [];

    public TextureArrayWrapper() { }

    public TextureArrayWrapper(Texture?[] textures) {
        (this.textures, textureShortPath) = (textures, new string[textures.Length]);
        Array.Fill(textureShortPath, "");
    }
}
