namespace MemoryAnalyzer;

/// <summary>How an object was reached.</summary>
public enum NodeType { RootObject, Field, CollectionItem, EngineRef, ValueType, CircularRef }

/// <summary>An object as the analyzer saw it. It keeps nothing of the object alive.</summary>
public sealed class ObjectNode {
    public string? Name, TypeName;
    /// <summary>Bytes of its own, and with all below it.</summary>
    public long ShallowSize, TotalSize;
    public string? Value;
    public int HashCode;
    public List<ObjectNode> Children = [];
    /// <summary>It had been seen before, so nothing of it stands below.</summary>
    public bool IsCircularRef;
    public int CircularRefHash;
    public NodeType Type;
}
