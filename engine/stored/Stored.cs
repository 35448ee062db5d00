namespace Engine;

/// <summary>Marks what serialization keeps in content files: a field, a property, or all public fields of a class or struct.</summary>
[AttributeUsage(AttributeTargets.Field | AttributeTargets.Property | AttributeTargets.Class | AttributeTargets.Struct)]
public sealed class StoredAttribute(string? name = null) : Attribute {
    /// <summary>The name in content files; none: the member's own, with a small first letter.</summary>
    public string? Name => name;
}

/// <summary>For any class with stored members that has work to do once they are filled.</summary>
public interface IAfterLoad {
    /// <summary>Called when all stored members are filled.</summary>
    void AfterLoad();
}
