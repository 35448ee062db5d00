using System.Data;
using System.Globalization;
using System.Text;
using System.Text.RegularExpressions;
using Engine;
using Microsoft.Data.Sqlite;
using SQLitePCL;

namespace Client.Base;

/// <summary>
/// The tables of one database. The calling script writes names, column types and operators, which go into
/// the statement as they are; values are always bound.
/// </summary>
public partial class SqliteAccess {
    internal const string FileScheme = "URI=file:";

    SqliteConnection? m_kDbConnection;
    SqliteCommand? m_kDbCommand;
    SqliteDataReader? m_kReader;

    public SqliteAccess() { }

    public SqliteAccess(string connectionString, string dbName) => OpenDB(connectionString, dbName);

    public string? DbName { get; set; }

    /// <summary>Opens "URI=file:" and a path, or any connection text of the SQLite package.</summary>
    public void OpenDB(string connectionString, string dbName) {
        DbName = dbName;
        try {
            var options = connectionString.StartsWith(FileScheme, StringComparison.OrdinalIgnoreCase)
                ? new SqliteConnectionStringBuilder { DataSource = connectionString[FileScheme.Length..] }
                : new SqliteConnectionStringBuilder(connectionString);
            options.Pooling = false;                    // closed means closed: the file may be deleted
            options.DefaultTimeout = 1;                 // a locked table must not stop the frame for long
            m_kDbConnection = new SqliteConnection(options.ToString());
            DatabaseFile.Open(m_kDbConnection);
            Log.Info($"Connected to Sqlite database [{connectionString}] Success!");
        } catch (Exception e) when (e is SqliteException or ArgumentException) {
            Log.Error($"Sqlite database [{connectionString}] could not be opened: {e.Message}");
        }
    }

    /// <summary>Lets several windows write without waiting for long. False when the file is damaged.</summary>
    internal bool Share() {
        if (m_kDbConnection is not { State: ConnectionState.Open }) return true;
        try { Run("PRAGMA journal_mode = WAL").Close(); } catch (SqliteException e) { return !DatabaseFile.IsDamage(e); }
        return true;
    }

    public void CloseSqlConnection() {
        m_kReader?.Dispose();
        m_kReader = null;
        m_kDbCommand?.Dispose();
        m_kDbCommand = null;
        m_kDbConnection?.Dispose();
        m_kDbConnection = null;
        Log.Info("Disconnected from Sqlite database.");
    }

    // ---- Statements

    /// <summary>Runs a statement. The reader of the one before stays open until its holder closes it.</summary>
    public SqliteDataReader ExecuteQuery(string sqlQuery) => Run(sqlQuery);

    public SqliteDataReader CreateTableIfNotExists(string name, string[] col, string[] colType) {
        if (col.Length != colType.Length) throw Refuse("columns.Length != colType.Length");
        return Run($"CREATE TABLE IF NOT EXISTS {Name(name)} ({List(col.Zip(colType, static (c, t) => $"{Name(c)} {Name(t)}"))})");
    }

    public SqliteDataReader DropTable(string name) => Run($"DROP TABLE {Name(name)}");

    public SqliteDataReader ReadFullTable(string tableName) => Run($"SELECT * FROM {Name(tableName)}");

    public SqliteDataReader SelectCount(string tableName) => Run($"SELECT COUNT(*) FROM {Name(tableName)}");

    public SqliteDataReader SelectOrderASC(string tableName, string col) => Run($"SELECT * FROM {Name(tableName)} ORDER BY {Name(col)} ASC");

    public SqliteDataReader SelectOrderDESC(string tableName, string col) => Run($"SELECT * FROM {Name(tableName)} ORDER BY {Name(col)} DESC");

    public SqliteDataReader DeleteContents(string tableName) => Run($"DELETE FROM {Name(tableName)}");

    /// <summary>Inserts a row with a value for each column in order.</summary>
    public SqliteDataReader Insert(string tableName, string[] values) {
        NotEmpty(values);
        return Run($"INSERT INTO {Name(tableName)} VALUES ({Marks(values.Length)})", [.. values.Select(Written)]);
    }

    /// <summary>Inserts a row with some columns. The values are stored as the texts given.</summary>
    public void InsertIntoSpecific(string tableName, string[] cols, string[] values) {
        if (cols.Length != values.Length) throw Refuse("columns.Length != values.Length");
        using var command = Command($"INSERT INTO {Name(tableName)} ({List(cols.Select(Name))}) VALUES ({Marks(values.Length)})", values);
        command.ExecuteNonQuery();
    }

    /// <summary>Sets columns in the rows whose key column has that value.</summary>
    public SqliteDataReader Update(string tableName, string[] cols, string[] colsvalues, string selectkey, string selectvalue) {
        NotEmpty(colsvalues);
        string changes = List(colsvalues.Select((_, i) => $"{Name(cols[i])}=${i}"));
        return Run($"UPDATE {Name(tableName)} SET {changes} WHERE {Name(selectkey)}=${colsvalues.Length}",
            [.. colsvalues.Select(Written), Written(selectvalue)]);
    }

    /// <summary>Deletes the rows in which at least one of the columns has its value.</summary>
    public SqliteDataReader Delete(string tableName, string[] cols, string[] colsvalues) {
        NotEmpty(colsvalues);
        string conditions = string.Join(" OR ", colsvalues.Select((_, i) => $"{Name(cols[i])}=${i}"));
        return Run($"DELETE FROM {Name(tableName)} WHERE {conditions}", [.. colsvalues.Select(Written)]);
    }

    public SqliteDataReader Select(string tableName, string col, string operation, string values) =>
        Run($"SELECT * FROM {Name(tableName)} WHERE {Name(col)}{Name(operation)}$0", Written(values));

    /// <summary>Reads some columns of the rows that meet all conditions. The values are compared as the texts given.</summary>
    public SqliteDataReader SelectWhere(string tableName, string[] items, string[] col, string[] operation, string[] values) {
        if (col.Length != operation.Length || operation.Length != values.Length)
            throw Refuse("col.Length != operation.Length != values.Length");
        NotEmpty(items);
        NotEmpty(values);
        string conditions = string.Join(" AND ", values.Select((_, i) => $"{Name(col[i])}{Name(operation[i])}${i}"));
        return Run($"SELECT {List(items.Select(Name))} FROM {Name(tableName)} WHERE {conditions}", values);
    }

    /// <summary>Doubles the single quotes in a text, but for those that enclose it.</summary>
    public string? Transfer(string? rawString) {
        if (string.IsNullOrEmpty(rawString)) return rawString;
        string doubled = rawString.Replace("'", "''");
        return doubled.Length > 1 && doubled[0] == '\'' && doubled[^1] == '\'' ? doubled[1..^1] : doubled;
    }

    SqliteDataReader Run(string sql, params object?[] values) {
        var command = Command(sql, values);
        var reader = command.ExecuteReader();
        if (reader.FieldCount == 0) {
            m_kDbCommand = command;
            return m_kReader = reader;
        }
        using (command)
        using (reader) return InMemory(reader);
    }

    /// <summary>
    /// The same rows out of tables of their own. Many a script reads only the first row and forgets the reader, which would then lock all other windows
    /// out of the file, and this one out of its tables.
    /// </summary>
    SqliteDataReader InMemory(SqliteDataReader reader) {
        var memory = new SqliteConnection("Data Source=:memory:;Pooling=False");
        memory.Open();
        using var copy = memory.CreateCommand();
        var results = new StringBuilder();
        for (int result = 0; result == 0 || reader.NextResult(); result++) {
            var columns = Enumerable.Range(0, reader.FieldCount).ToArray();
            string Declared(int i) => $"c{i} {raw.sqlite3_column_decltype(reader.Handle, i).utf8_to_string()}";
            copy.CommandText = $"CREATE TABLE r{result} ({List(columns.Select(Declared))})";
            copy.ExecuteNonQuery();
            copy.CommandText = $"INSERT INTO r{result} VALUES ({Marks(columns.Length)})";
            foreach (int i in columns) copy.Parameters.Add(new($"${i}", null));
            while (reader.Read()) {
                foreach (int i in columns) copy.Parameters[i].Value = reader.GetValue(i);
                copy.ExecuteNonQuery();
            }
            copy.Parameters.Clear();
            results.Append($"SELECT {List(columns.Select(i => $"c{i} AS \"{reader.GetName(i).Replace("\"", "\"\"")}\""))} FROM r{result};");
        }
        m_kDbCommand = memory.CreateCommand();
        m_kDbCommand.CommandText = results.ToString();
        return m_kReader = m_kDbCommand.ExecuteReader(CommandBehavior.CloseConnection);
    }

    SqliteCommand Command(string sql, object?[] values) {
        var command = m_kDbConnection?.CreateCommand() ?? throw new InvalidOperationException("The database is not open.");
        command.CommandText = sql;
        for (int i = 0; i < values.Length; i++) command.Parameters.AddWithValue($"${i}", values[i] ?? DBNull.Value);
        return command;
    }

    // ---- Parts of statements

    [GeneratedRegex(@"^[+-]?[0-9]+(\.[0-9]+)?([eE][+-]?[0-9]+)?\z")]
    private static partial Regex Number { get; }

    /// <summary>What a value means as it is written: 'text', a number, or the text itself. None is none there, too.</summary>
    static object? Written(string? value) {
        if (value == null) return null;
        if (value.Length > 1 && value[0] == '\'' && value[^1] == '\'') return value[1..^1];
        if (!Number.IsMatch(value)) return value;
        if (long.TryParse(value, NumberStyles.AllowLeadingSign, CultureInfo.InvariantCulture, out long whole)) return whole;
        return double.Parse(value, NumberStyles.Float, CultureInfo.InvariantCulture);
    }

    static string List(IEnumerable<string> parts) => string.Join(", ", parts);

    static string Marks(int count) => List(Enumerable.Range(0, count).Select(static i => $"${i}"));

    static void NotEmpty(string[] values) {
        if (values.Length == 0) throw new IndexOutOfRangeException("At least one element is needed.");
    }

    /// <summary>A part may be any expression, but it cannot end the statement and begin another.</summary>
    static string Name(string part) {
        char quote = '\0';
        for (int i = 0; i < part.Length; i++) {
            char c = part[i];
            if (quote != '\0') {
                if (c == quote) quote = '\0';
            } else if (c is '"' or '\'' or '`') quote = c;
            else if (c == '[') quote = ']';
            else if (c == ';' || part.AsSpan(i).StartsWith("--") || part.AsSpan(i).StartsWith("/*")) throw Refuse($"\"{part}\" is no name");
        }
        return quote == '\0' ? part : throw Refuse($"\"{part}\" is no name");
    }

    static SqliteException Refuse(string message) => new(message, 1);
}
