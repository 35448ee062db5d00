using Engine;
using Engine.Motion;

namespace Client.Stage;

/// <summary>A film, by its number in the scripts' table of films.</summary>
[Stored]
public sealed partial class TL_ClipVideo : TimelineClip {
    public int m_iVideoId;
}
