using Engine.Assets;
using Engine.Scenes;

namespace Engine.UI;

/// <summary>Starts fonts and typing, and brings new glyphs to the GPU before each picture.</summary>
internal sealed class TextPart : EnginePart {
    public override void Start() {
        AssetReader.Register(new FontFile.Reader());
        AssetReader.Register(new GlyphSheet.Reader());
        BuiltInFonts.Start();
        FrameLoop.AddOwn(FrameStage.BeforeRender, GlyphPainter.Deliver);
    }

    public override void Stop() {
        GlyphPainter.Stop();
        BuiltInFonts.Stop();
        MissingCharacters.Forget();
        Font.Forget();
        Label.ForgetAll();
        InputField.ForgetAll();
    }
}
