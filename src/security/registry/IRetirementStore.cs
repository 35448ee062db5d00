namespace Tq5.Security;

/// <summary>Remembers across starts which names still have to leave the record.</summary>
public interface IRetirementStore {
    IReadOnlyList<string> Load();
    void Store(IReadOnlyList<string> names);
    void Clear();
}
