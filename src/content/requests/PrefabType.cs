namespace Client.Content;

/// <summary>Kinds of object templates, each with limits of its own.</summary>
public enum PrefabType { PT_DEFAULT, PT_LOGIC, PT_UI, PT_MODEL, PT_GFX, PT_PROJECTILE, PT_CUTSCENE }
