/*
 * Tells the asset system how graphics assets are made from the bytes of a bundle. Each reader
 * works in steps: Decode turns bytes into plain content, and Create makes the asset from it.
 * Create casts what it is given, so it must get the result of its own reader's Decode. Only
 * textures have a further step here, Fill.
 */
using System.Text;
using Engine.Assets;

namespace Engine.Graphics;

/// <summary>Brings textures, meshes, shaders and compute programs out of bundles.</summary>
internal static class GraphicsReaders {
    /// <summary>
    /// Has to run before such assets are loaded. The three texture types share one reader class,
    /// with an instance for each, as a reader answers for a single type.
    /// </summary>
    public static void Register() {
        foreach (var kind in (ReadOnlySpan<Type>)[typeof(Texture2D), typeof(TextureArray), typeof(CubeTexture)]) AssetReader.Register(new TextureReader(kind));
        AssetReader.Register(new MeshReader());
        AssetReader.Register(new ProbesReader());
        AssetReader.Register(new ShaderReader());
        AssetReader.Register(new ComputeReader());
    }

    sealed class TextureReader(Type kind) : AssetReader {
        public override Type Kind => kind;
        public override object Decode(ReadOnlyMemory<byte> data) => TextureFile.Read(data).KeepAhead();
        public override Asset Create(object decoded) => ((TextureFile)decoded).Begin();
        /// <summary>
        /// Create only begins the texture; its pixels are sent here, within the given load time.
        /// Both steps need the same decoded file.
        /// </summary>
        internal override bool Fill(Asset asset, object decoded, LoadTime time) => ((TextureFile)decoded).Send((Texture)asset, time);
    }

    sealed class MeshReader : AssetReader {
        public override Type Kind => typeof(Mesh);
        public override object Decode(ReadOnlyMemory<byte> data) => MeshFile.Read(data);
        public override Asset Create(object decoded) => MeshFile.Create((MeshFile.Content)decoded);
    }

    sealed class ProbesReader : AssetReader {
        public override Type Kind => typeof(LightProbes);
        public override object Decode(ReadOnlyMemory<byte> data) => LightProbes.Read(data.Span);
        public override Asset Create(object decoded) => new LightProbes((List<ProbeGrid>)decoded);
    }

    // The text names its own file, so errors can too.
    sealed class ShaderReader : AssetReader {
        public override Type Kind => typeof(Shader);
        public override object Decode(ReadOnlyMemory<byte> data) => ShaderParser.Parse("shader", Encoding.UTF8.GetString(data.Span));
        public override Asset Create(object decoded) => new Shader((ShaderFile)decoded);
    }

    /// <summary>
    /// Takes the same parser and content type as shaders, and differs only in what it wraps round
    /// them.
    /// </summary>
    sealed class ComputeReader : AssetReader {
        public override Type Kind => typeof(ComputeProgram);
        public override object Decode(ReadOnlyMemory<byte> data) => ShaderParser.Parse("program", Encoding.UTF8.GetString(data.Span));
        public override Asset Create(object decoded) => new ComputeProgram(new((ShaderFile)decoded));
    }
}
