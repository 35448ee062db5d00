using Engine.Scenes;

namespace Client.Content;

/// <summary>What a handle stands for.</summary>
public enum HandleType { Unknown, Asset, Prefab, Scene }
