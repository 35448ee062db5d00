namespace Client.Stage;

/// <summary>Who caused an effect.</summary>
public enum GfxCasterTag { Scene, Self, Ally, EnemyPlayer, Mob, Boss }

/// <summary>What goes last when there are too many effects.</summary>
public enum GfxImportance { Low, Medium, High, NeverDowngrade }

/// <summary>What an effect belongs to.</summary>
public enum GfxEffectType { Scene, Pet, Cloth, Battle, Common, Tutorial, Mount }

/// <summary>Who sees a layer.</summary>
public enum GfxShowgroup { All, Enemy, Friend, MySelf }

/// <summary>How a layer was baked.</summary>
public enum GfxBakeParticleGroup { All, VertexBaking, SequenceFrameBaking, None }
