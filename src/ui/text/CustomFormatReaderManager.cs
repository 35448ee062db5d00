using Engine;
using Engine.UI;

namespace Vexmoor;

/// <summary>Where fonts ask for characters that they don't hold. Answers out of the one registered reader.</summary>
public sealed class CustomFormatReaderManager : IGlyphSource {
    CustomFormatReaderManager() { }

    public static CustomFormatReaderManager Instance { get; } = new();

    public ICustomFormatReaderImpl? ReaderImpl { get; set; }

    /// <summary>Registers a reader and disposes the one before. From now on fonts ask here.</summary>
    public void Init(ICustomFormatReaderImpl? impl) {
        ReaderImpl?.Dispose();
        ReaderImpl = impl;
        Font.Prebaked = this;
    }

    public bool IsValid => ReaderImpl is { IsValid: true };
    public bool IsExistValidCharacterInfo(int dataLayer, uint unicode) => Ready()?.IsExistValidCharacterInfo(dataLayer, unicode) ?? false;
    public bool TryGetCharacter(int dataLayer, uint unicode, Glyph glyph) => Ready()?.TryGetCharacter(dataLayer, unicode, glyph) ?? false;

    /// <summary>The reader lets go of its file and stays registered.</summary>
    public void Dispose() => ReaderImpl?.Dispose();

    bool IGlyphSource.Has(int layer, int codePoint) => IsExistValidCharacterInfo(layer, (uint)codePoint);
    bool IGlyphSource.Read(int layer, int codePoint, Glyph glyph) => TryGetCharacter(layer, (uint)codePoint, glyph);

    ICustomFormatReaderImpl? Ready() {
        if (ReaderImpl == null) Log.Error("[CustomTMP] CustomFormatReaderImpl not initialized");
        return ReaderImpl;
    }
}
