namespace Engine.Scenes;

/// <summary>The owner of callbacks that has come with a scene, into a game that has others.</summary>
public interface IComesWithScene : ICanEnd {
    /// <summary>The object that brought it.</summary>
    SceneObject ComesWith { get; }
}
