using Engine;
using Microsoft.Data.Sqlite;

namespace Client.Base;

/// <summary>A file of SQLite that was damaged, whoever owns it.</summary>
public static class DatabaseFile {
    const int Damaged = 11, NoDatabase = 26;

    public static bool IsDamage(SqliteException e) => e.SqliteErrorCode is Damaged or NoDatabase;

    /// <summary>The next one begins anew, and what this one held lies beside it. Nobody has it open.</summary>
    public static void PutAside(string path) {
        foreach (string part in (ReadOnlySpan<string>)["", "-journal", "-wal", "-shm"])
            if (File.Exists(path + part)) WholeFile.Replace(path + part, $"{path}.broken{part}");
    }
}
