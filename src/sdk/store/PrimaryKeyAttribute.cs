namespace Zk;

/// <summary>The column by which a record is found. The database numbers records by itself where it is told to.</summary>
[AttributeUsage(AttributeTargets.Property)]
public sealed class PrimaryKeyAttribute : Attribute {
    public bool AutoIncrement { get; set; }
}
