namespace Tq5.Security;

/// <summary>The program's record of files that it may take from the patch folder.</summary>
public interface IPatchRegistry {
    void Add(string name);
    void Remove(string name);

    /// <summary>False when it wasn't written.</summary>
    bool Save();

    /// <summary>As it lies on the disk now; none without one.</summary>
    byte[]? ReadRegistryFile();
}
