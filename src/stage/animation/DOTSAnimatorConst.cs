using Engine.Graphics;

namespace Vexmoor.DOTSAnimation;

/// <summary>Names that content and shaders share with the animation by jobs.</summary>
public static class DOTSAnimatorConst {
    public static class Ext {
        /// <summary>The ending of its clips, in place of ".anim".</summary>
        public const string AnimationClip = ".vacf";
        public const string Skeleton = ".vskf";
    }

    internal static class ShaderProperty {
        public const string GpuSkinOn = "GPUSKIN_ON";
        public static readonly ValueName Matrices = "_GlobalBoneMatricesTexture", MatricesSize = "_GlobalBoneMatricesTextureSize";
    }
}
