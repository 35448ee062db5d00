namespace Kestrix.Core;

/// <summary>Something that a pool takes back after use.</summary>
public interface IResettable {
    /// <summary>Clears the object; false when it must not be used again.</summary>
    bool TryReset();
}
