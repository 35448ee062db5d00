using Engine;
using Engine.Maths;
using MemoryPack;

namespace Client.UI;

/// <summary>Colours for the colour tags of a text, from the first on.</summary>
[Stored, MemoryPackable]
public sealed partial class TMPRichColorChange {
    [SuppressDefaultInitialization] public List<Colour> colorList = [];
}
