namespace Kestrix.Core;

/// <summary>A pooled object that knows its own pool.</summary>
public interface IPoolManaged {
    /// <summary>Gives the object back; nobody may hold it afterwards.</summary>
    void ReturnPool();
}
