using Engine;
using Engine.Assets;
using Engine.Graphics;

namespace HUDUber;

public enum AnimPlayType { Once, Loop }

/// <summary>Animations for the images of panels, 12 pictures a second.</summary>
public sealed partial class MeshUIAnimConfig : Asset { [Stored] public List<AnimData> animGroupList = []; }

/// <summary>The pictures in their order, and what follows when it plays once.</summary>
[Stored]
public sealed partial class AnimData {
    public string animName = "";
    public List<Sprite?> spriteList = [];
    public AnimPlayType playType;
    public string nextAnimName = "";
}
