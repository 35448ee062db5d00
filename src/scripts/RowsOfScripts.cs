using System.Data;
using Microsoft.Data.Sqlite;

namespace Client.Scripts;

/// <summary>What a reader of tables has as lists of rows, so that scripts can go through them. Each row has its values by the names of its columns.</summary>
static class RowsOfScripts {
    /// <summary>The rows that are left. Of columns with the same name, as joined tables have them, the last one counts.</summary>
    public static List<Dictionary<string, object>> GetEnumerator(SqliteDataReader reader) {
        var rows = new List<Dictionary<string, object>>();
        while (reader.Read()) {
            var row = new Dictionary<string, object>();
            for (int i = 0; i < reader.FieldCount; i++) row[reader.GetName(i)] = reader.GetValue(i);
            rows.Add(row);
        }
        return rows;
    }

    /// <summary>A row for each column that is read: its name, its type and so on.</summary>
    public static List<Dictionary<string, object>> GetSchemaTable(SqliteDataReader reader) {
        using var schema = reader.GetSchemaTable();
        return [.. schema.Rows.Cast<DataRow>().Select(row =>
            schema.Columns.Cast<DataColumn>().ToDictionary(static column => column.ColumnName, column => ValueOf(row[column])))];
    }

    static object ValueOf(object value) => value is Type type ? type.Name : value;
}
