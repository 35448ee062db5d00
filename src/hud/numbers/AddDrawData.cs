using System.Numerics;
using Engine;
using Engine.Scenes;

namespace Client.Hud;

/// <summary>A combat word that is wanted.</summary>
public sealed partial class AddDrawData : IActionObjectPool, IRenewed {
    /// <summary>0: no word.</summary>
    public int type;
    public int styleId;
    /// <summary>Of the target, in the world.</summary>
    public Vector3 originWorldPos;
    /// <summary>What the word follows, or none.</summary>
    public Transform? entity;
    public Vector3 originOffset;
    /// <summary>Away from whoever caused it.</summary>
    public Vector3 originDir;
    public string? contentStr;
    public uint maxPriorityLevel;
    /// <summary>Among words of equal priority, higher ones lie in front.</summary>
    public int iTargetPriority;
    /// <summary>The next word of the same number takes the place of this one; 0: it stands for itself.</summary>
    public long Uid;

    public void Get() { }
    public void Destory() { }
    public void Release() => Renew();
    public void Reset() => Renew();
    public partial void Renew();
}
