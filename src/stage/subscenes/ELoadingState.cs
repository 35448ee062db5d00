namespace Vexmoor.CustomScene.Runtime;

/// <summary>How far the pieces of a world are.</summary>
public enum ELoadingState { NotLoaded, Loading, Loaded, Disposed }
