namespace Engine.Scenes;

/// <summary>What a load does with the scenes that are there.</summary>
public enum SceneMode {
    /// <summary>The new scene takes their place.</summary>
    Replace,
    /// <summary>The new scene joins them.</summary>
    Add
}
