using Engine.UI;

namespace Vexmoor;

/// <summary>A table of characters that were drawn beforehand, in layers of one font each.</summary>
public interface ICustomFormatReaderImpl : IDisposable {
    bool IsValid { get; }
    bool IsExistValidCharacterInfo(int dataLayer, uint unicode);

    /// <summary>Fills the glyph, or leaves it as it is and answers false.</summary>
    bool TryGetCharacter(int dataLayer, uint unicode, Glyph glyph);
}
