using System.Globalization;
using System.Reflection;
using Client.Base;
using Engine;
using Microsoft.Data.Sqlite;

namespace Zk;

/// <summary>
/// Records of one class in a table of their own: each property that can be read and set is a column. The file is open only
/// while an operation runs. Errors of the database reach the caller, a damaged file apart: it is put aside.
/// </summary>
public abstract class SqliteService<T> where T : class, new() {
    const int SecondsForLock = 5;

    static readonly PropertyInfo[] columns = [
        .. typeof(T).GetProperties().Where(static p => p is { CanRead: true, CanWrite: true }).OrderBy(static p => p.MetadataToken)
    ];
    static readonly PropertyInfo? key = columns.FirstOrDefault(static p => p.IsDefined(typeof(PrimaryKeyAttribute)));
    static readonly bool isNumbered = key?.GetCustomAttribute<PrimaryKeyAttribute>()!.AutoIncrement ?? false;
    static readonly string table = $"\"{typeof(T).Name}\"";

    readonly string persistantDir;
    SqliteConnection? _connection;

    /// <summary>The file lies among those that the program keeps.</summary>
    protected SqliteService() : this(PreferenceStore.Folder) { }

    protected SqliteService(string folder) => persistantDir = folder;

    /// <summary>The name of the file.</summary>
    public abstract string DbName();

    public virtual string DBPath() => $"{persistantDir}/{DbName()}";

    // ---- records

    /// <summary>Deletes the record with the key of this one.</summary>
    public virtual void DeleteModel(T model) => DeleteModels([model]);

    /// <summary>The same for several, in one step.</summary>
    public void DeleteModels(IReadOnlyCollection<T> models) => Run($"DELETE FROM {table} WHERE {ByKey}", models);

    public virtual void DeleteAll() => Open(connection => {
        using var command = Command(connection, $"DELETE FROM {table}");
        return command.ExecuteNonQuery();
    });

    /// <summary>Writes all of the record anew.</summary>
    public virtual void UpdateModel(T model) => Run($"UPDATE {table} SET {List(columns, static p => $"{Name(p)} = {Mark(p)}")} WHERE {ByKey}", [model]);

    public virtual void InsertOrReplaceModel(T model) => Run($"INSERT OR REPLACE INTO {table} {Values(columns)}", [model]);

    /// <summary>Throws when there is a record with that key. A number that the database gives is not taken from the record.</summary>
    public virtual void InsertModel(T model) => InsertModels([model]);

    /// <summary>The same for several: all of them, or none.</summary>
    public void InsertModels(IReadOnlyCollection<T> models) => Run($"INSERT INTO {table} {Values(columns.Where(static p => !isNumbered || p != key))}", models);

    public virtual IEnumerable<T> QueryAll() => Query("");

    public virtual int TotalCount() => Open(connection => {
        using var command = Command(connection, $"SELECT COUNT(*) FROM {table}");
        return Convert.ToInt32(command.ExecuteScalar());
    });

    /// <summary>The records for an ending such as "ORDER BY Id DESC LIMIT $0"; the values are bound in their order.</summary>
    protected List<T> Query(string ending, params object[] values) => Open(connection => {
        using var command = Command(connection, $"SELECT {List(columns, Name)} FROM {table} {ending}");
        for (int i = 0; i < values.Length; i++) command.Parameters.AddWithValue($"${i}", values[i]);
        using var reader = command.ExecuteReader();
        var found = new List<T>();
        while (reader.Read()) found.Add(Read(reader));
        return found;
    });

    /// <summary>Runs several steps on one connection, which is closed in every case.</summary>
    protected TResult Open<TResult>(Func<SqliteConnection, TResult> work) {
        try {
            OpenDatabase();
            return work(_connection!);
        } catch (SqliteException e) when (DatabaseFile.IsDamage(e)) {         // which shows only where it is read
            PutAside();
            OpenDatabase();
            return work(_connection!);
        } finally { CloseDatabase(); }
    }

    // ---- the file

    public virtual void OpenDatabase() {
        try { Connect(); } catch (SqliteException e) when (DatabaseFile.IsDamage(e)) {
            PutAside();
            Connect();
        } catch {
            CloseDatabase();
            throw;
        }
    }

    public virtual void CloseDatabase() {
        _connection?.Dispose();
        _connection = null;
    }

    void PutAside() {
        CloseDatabase();
        DatabaseFile.PutAside(DBPath());
        Log.W($"{DbName()} is damaged and begins anew; what it held is in {DbName()}.broken");
    }

    void Connect() {
        CloseDatabase();
        Directory.CreateDirectory(Path.GetDirectoryName(DBPath())!);
        _connection = new(new SqliteConnectionStringBuilder { DataSource = DBPath(), Pooling = false, DefaultTimeout = SecondsForLock }.ToString());
        DatabaseFile.Open(_connection);
        using var command = Command(_connection, $"PRAGMA journal_mode = WAL; CREATE TABLE IF NOT EXISTS {table} ({List(columns, Definition)})");
        command.ExecuteNonQuery();
    }

    void Run(string sql, IReadOnlyCollection<T> models) {
        if (models.Count == 0) return;
        Open(connection => {
            using var transaction = connection.BeginTransaction();
            foreach (var model in models) {
                using var command = Command(connection, sql);
                command.Transaction = transaction;
                foreach (var column in columns) command.Parameters.AddWithValue(Mark(column), column.GetValue(model) ?? DBNull.Value);
                command.ExecuteNonQuery();
            }
            transaction.Commit();
            return 0;
        });
    }

    static SqliteCommand Command(SqliteConnection connection, string sql) {
        var command = connection.CreateCommand();
        command.CommandText = sql;
        return command;
    }

    // ---- columns

    static string ByKey => key == null ? throw new InvalidOperationException($"{typeof(T).Name} has no primary key") : $"{Name(key)} = {Mark(key)}";

    static string Values(IEnumerable<PropertyInfo> chosen) => $"({List(chosen, Name)}) VALUES ({List(chosen, Mark)})";

    static string List(IEnumerable<PropertyInfo> chosen, Func<PropertyInfo, string> write) => string.Join(", ", chosen.Select(write));

    static string Name(PropertyInfo column) => $"\"{column.Name}\"";

    static string Mark(PropertyInfo column) => "$" + column.Name;

    static string Definition(PropertyInfo column) {
        string type = column.PropertyType == typeof(string) ? "TEXT"
            : column.PropertyType == typeof(double) || column.PropertyType == typeof(float) ? "REAL"
            : "INTEGER";
        return $"{Name(column)} {type}{(column != key ? "" : isNumbered ? " PRIMARY KEY AUTOINCREMENT" : " PRIMARY KEY")}";
    }

    static T Read(SqliteDataReader reader) {
        var model = new T();
        for (int i = 0; i < columns.Length; i++) {
            if (reader.IsDBNull(i)) continue;
            columns[i].SetValue(model, Convert.ChangeType(reader.GetValue(i), columns[i].PropertyType, CultureInfo.InvariantCulture));
        }
        return model;
    }
}
