using System.Numerics;
using Engine;
using Engine.Graphics;
using Engine.Maths;
using Engine.Scenes;
using Vexmoor;

namespace Client.Stage;

/// <summary>A flat thing that is drawn together with others like it. <see cref="RD_Utils.RegisterExtraRender"/> makes it seen.</summary>
public partial class RD_ExtraRenderObject : Component {
    [Stored] public Vector3 m_kScale = Vector3.One;
    [Stored] public Colour m_kColor = Colour.White;
    [Stored] public CharacterAnimationEnum.ExtraRender_Type_Enum m_kRenderType;
    [Stored] public Sprite? m_kSprite;

    RenderInstanceData? m_kRenderInstanceData;

    /// <summary>How it stands now; none without a sprite.</summary>
    public virtual RenderInstanceData? GetRenderInstanceData() {
        if (m_kSprite is not { Texture: not null } sprite || !sprite.Alive()) return m_kRenderInstanceData;
        var data = m_kRenderInstanceData ??= RD_Utils.CreateRenderInstanceData(1);
        data.SetTransformMatrix(Transform.LocalToWorld);
        data.SetSpriteData((int)m_kRenderType, sprite);
        data.SetColorExtraData(m_kColor);
        float longest = Math.Max(1, Math.Max(sprite.Area.Width, sprite.Area.Height));
        data.SetScaleExtraData(m_kScale.X * sprite.Area.Width / longest, m_kScale.Y * sprite.Area.Height / longest, m_kScale.Z);
        return data;
    }

    public void Release() {
        if (m_kRenderInstanceData is { } data) RD_Utils.ReleaseRenderInstanceData(data);
        m_kRenderInstanceData = null;
    }

    /// <summary>It found a place among those that are drawn.</summary>
    public bool IsShowSuccess() => m_kRenderInstanceData is { m_bShowSuccess: true };
}

/// <summary>Something that lies on the ground to be picked up.</summary>
public sealed partial class DropObjRender : RD_ExtraRenderObject {
    public void Build(Sprite? sprite, Colour color, Vector3 scale) {
        if (sprite.Alive()) (m_kSprite, m_kColor, m_kScale) = (sprite, color, scale);
        else GS_Debug.LogError("DropObjRender.Build: sprite is null");
    }
}
