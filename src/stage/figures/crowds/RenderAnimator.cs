using System.Numerics;
using Engine;
using Engine.Assets;
using Engine.Maths;

namespace Client.Stage;

/// <summary>What flat people can do, picture by picture. Tools make their sheets from it; nothing in the game reads it.</summary>
[Stored]
public sealed partial class RenderAnimator : Asset {
    public string m_sKeyName = "";
    public List<RenderAnimation> m_kRenderAnimations = [];
}

/// <summary>One thing that they do, from all sides.</summary>
[Stored]
public sealed partial class RenderAnimation {
    public enum RenderAnimation_Type_Enum {
        Idle = 1, Walking, ReceivingDamage, Standby, Attacking1, Attacking2, CastingSpell,
        Freeze1, Freeze2, Dead, Sitting,
        MountIdle, MountWalking, Wink, Chant, Getup, Cooking1, Skill1, Skill2, Skill3
    }

    public RenderAnimation_Type_Enum m_eRenderAnimationType = RenderAnimation_Type_Enum.Idle;
    public List<RenderFrameDataClip> m_kRenderClips = [];
}

/// <summary>The pictures of a movement, seen from one side.</summary>
[Stored]
public sealed partial class RenderFrameDataClip {
    public Visible_Toward_Enum m_eTowardEnum = Visible_Toward_Enum.Bottom;
    public List<RenderFrameData> m_kRenderFrameDatas = [];
}

/// <summary>One picture of it.</summary>
[Stored]
public sealed partial class RenderFrameData {
    public Vector2 m_vAnchorPos, m_vOffsetPos, m_vScale, m_kPixel;
    public Colour m_kColor;
    public float m_bFlipX, m_fRotate;
    public string m_sSpriteName = "";
    public Vector4 m_kUV;
}
