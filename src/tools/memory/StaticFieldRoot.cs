using System.Reflection;

namespace MemoryAnalyzer;

/// <summary>A static field, where a walk over the whole memory begins.</summary>
public readonly record struct StaticFieldRoot(string typeName, FieldInfo field);
