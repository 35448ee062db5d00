using System.Text;
using Tq5.Security;

namespace Client.Content;

/// <summary>Keeps the names that still have to leave the record in a file outside the patch folder.</summary>
sealed class FileRetirementStore : IRetirementStore {
    const string FileName = "tq5-patch-retire-pending.txt", Header = "tq5-patch-retire/v1";

    public IReadOnlyList<string> Load() =>
        PrivateFiles.Read(FileName) is { } bytes && Encoding.ASCII.GetString(bytes).Split('\n') is [Header, .. var names]
            ? [.. names.Where(static name => name.Length > 0)] : [];

    public void Store(IReadOnlyList<string> names) =>
        PrivateFiles.Write(FileName, Encoding.ASCII.GetBytes(string.Concat(names.Prepend(Header).Select(static line => line + "\n"))));

    public void Clear() => PrivateFiles.Delete(FileName);
}
