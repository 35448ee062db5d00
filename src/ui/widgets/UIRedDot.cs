using Engine;
using Engine.Scenes;

namespace Client.UI;

/// <summary>The mark that says there is something new. It has several looks.</summary>
public sealed partial class UIRedDot : Component, IRenewed {
    /// <summary>A plain dot, a picture, a number, a text, an effect, or what an author has made.</summary>
    public enum RedDotTypeEnum { Common, Image, Num, Text, Gfx, Customize }

    [Stored] public RedDotTypeEnum m_eRedDotType;
    [Stored] public Transform? m_kCommonNode, m_kImageNode, m_kNumNode, m_kTextNode, m_kGfxNode, m_kCustomizeNode;

    UISwitchGroup? m_kSwitch;

    /// <summary>Takes a look, by its number.</summary>
    public void SetRedDotType(int eRedDotType) {
        m_eRedDotType = (RedDotTypeEnum)eRedDotType;
        if (!m_kSwitch.Alive()) m_kSwitch = SceneObject.GetBelow<UISwitchGroup>();
        m_kSwitch?.SwitchByIndex(eRedDotType);
    }

    /// <summary>The number of its look.</summary>
    public int GetRedDotType() => (int)m_eRedDotType;

    /// <summary>The object of its look.</summary>
    public Transform? GetCurrentTransformNode() => m_eRedDotType switch {
        RedDotTypeEnum.Common => m_kCommonNode, RedDotTypeEnum.Image => m_kImageNode, RedDotTypeEnum.Num => m_kNumNode,
        RedDotTypeEnum.Text => m_kTextNode, RedDotTypeEnum.Gfx => m_kGfxNode, RedDotTypeEnum.Customize => m_kCustomizeNode, _ => null
    };

    void IRenewed.Renew() => StartAgain();

    protected override void OnStart() => SetRedDotType((int)m_eRedDotType);
}
