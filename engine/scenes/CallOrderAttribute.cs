namespace Engine.Scenes;

/// <summary>Within one kind of step lower numbers run first; 0 without it.</summary>
[AttributeUsage(AttributeTargets.Class)]
public sealed class CallOrderAttribute(int order) : Attribute {
    /// <summary>The place among the other components.</summary>
    public int Order => order;
}
