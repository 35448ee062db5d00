using System.Numerics;
using Client.Base;
using MemoryPack;

namespace Client.Stage;

/// <summary>Which effect, and how it hangs on a bone.</summary>
[MemoryPackable]
public sealed partial class RD_GfxAttachedConfig {
    [Flags]
    public enum AttachMode : uint {
        AM_NONE = 0,
        /// <summary>It is carried by the bone.</summary>
        AM_BIND = 1,
        AM_TRANSLATE = 2,
        /// <summary>It begins turned like the bone.</summary>
        AM_ROTATE = 4
    }

    [PackedText] public string? m_kGfxResName = "", m_kDummyNodeName = "";
    public uint m_uiAttachMode;
    public float m_fGfxLifeTime, m_fPlaySpeed = 1;
    /// <summary>It begins again each time that the state does.</summary>
    public bool m_bLoop;
    public Vector3 m_kTranslate;
    public Quaternion m_kRotate = Quaternion.Identity;
    public float m_fScale = 1;

    public bool HaveAttachMode(AttachMode mode) => (m_uiAttachMode & (uint)mode) != 0;
}
