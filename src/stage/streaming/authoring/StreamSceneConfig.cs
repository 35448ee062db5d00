using Engine;
using Engine.Assets;

namespace Client.Stage;

/// <summary>Which scenes stream, by their numbers.</summary>
public sealed partial class StreamSceneConfig : Asset {
    [Stored] public List<uint> scenes = [];
}
