using Engine.Scenes;

/// <summary>What a handle stands for.</summary>
public enum HandleType { Unknown, Asset, Prefab, Scene }
