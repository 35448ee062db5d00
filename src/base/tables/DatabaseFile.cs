using Engine;
using Microsoft.Data.Sqlite;
using SQLitePCL;

namespace Client.Base;

/// <summary>A file of SQLite, whoever owns it.</summary>
public static class DatabaseFile {
    const int Damaged = 11, NoDatabase = 26;

    /// <summary>While another window writes, this one goes on as soon as it can: the package alone looks only every 150 ms.</summary>
    public static void Open(SqliteConnection connection) {
        connection.Open();
        raw.sqlite3_busy_timeout(connection.Handle, connection.DefaultTimeout * 1000);
    }

    public static bool IsDamage(SqliteException e) => e.SqliteErrorCode is Damaged or NoDatabase;

    /// <summary>The next one begins anew, and what this one held lies beside it. Nobody has it open.</summary>
    public static void PutAside(string path) {
        foreach (string part in (ReadOnlySpan<string>)["", "-journal", "-wal", "-shm"])
            if (File.Exists(path + part)) WholeFile.Replace(path + part, $"{path}.broken{part}");
    }
}
