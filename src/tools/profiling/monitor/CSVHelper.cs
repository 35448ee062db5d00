/*
 * Writes a DataTable as comma-separated text and reads such text back. SaveCSV sends its cells
 * through Quoted, and OpenCSV takes its rows from Rows, which undoes that quoting while it walks
 * the text. The first row gives the column names, and values come back as strings.
 */
using System.Data;
using System.Globalization;
using System.Text;
using Engine;

namespace Client.Tools;

/// <summary>Tables as text, for spreadsheets.</summary>
public static class CSVHelper {
    static readonly char[] special = [',', '"', '\r', '\n'];

    public static void SaveCSV(DataTable dt, string fullPath) {
        // A bare file name has an empty folder part, and CreateDirectory would throw on that.
        if (Path.GetDirectoryName(fullPath) is { Length: > 0 } folder) Directory.CreateDirectory(folder);
        // An existing file is overwritten. The byte order mark lets spreadsheets recognise UTF-8.
        // The block ends before the success message, so the file is closed by then.
        using (var file = new StreamWriter(fullPath, false, new UTF8Encoding(true)) { NewLine = "\n" }) {
            file.WriteLine(string.Join(',', dt.Columns.Cast<DataColumn>().Select(static column => column.ColumnName)));
            foreach (DataRow row in dt.Rows)
                file.WriteLine(string.Join(',', row.ItemArray.Select(static cell => Quoted(Convert.ToString(cell, CultureInfo.InvariantCulture) ?? ""))));
        }
        Log.Info("CSV文件保存成功！");
    }

    static string Quoted(string cell) {
        bool isSpecial = cell.IndexOfAny(special) >= 0;
        // Quotes inside a cell are doubled: a"b is written as "a""b".
        cell = cell.Replace("\"", "\"\"");
        return isSpecial ? $"\"{cell}\"" : cell;
    }

    /// <summary>All columns are texts. A row that is too short throws.</summary>
    public static DataTable OpenCSV(string filePath) {
        var table = new DataTable();
        foreach (var cells in Rows(File.ReadAllText(filePath))) {
            if (table.Columns.Count == 0) foreach (string name in cells) table.Columns.Add(name, typeof(string));
            else if (cells.Count < table.Columns.Count)
                throw new InvalidDataException($"Row {table.Rows.Count + 2} of {filePath} has {cells.Count} cells, not {table.Columns.Count}");
            else table.Rows.Add([.. cells.Take(table.Columns.Count)]);
        }
        // Only the default view is sorted; table.Rows keeps the order of the file. The columns are
        // text, so "10" comes before "9". A closing bracket in the name is escaped because it
        // would end the name in the sort expression.
        if (table.Rows.Count > 0) table.DefaultView.Sort = $"[{table.Columns[0].ColumnName.Replace("]", "\\]")}] asc";
        return table;
    }

    /// <summary>Commas and line ends between quotes belong to the cell.</summary>
    static IEnumerable<List<string>> Rows(string text) {
        var cells = new List<string>();
        var cell = new StringBuilder();
        bool isQuoted = false;
        for (int i = 0; i < text.Length; i++) {
            char c = text[i];
            // Inside quotes a doubled quote stands for one, and a single quote ends the quoted
            // part. Outside, a quote opens only at the very start of a cell.
            if (isQuoted) {
                if (c != '"') cell.Append(c);
                else if (i + 1 < text.Length && text[i + 1] == '"') { cell.Append('"'); i++; }
                else isQuoted = false;
            } else if (c == '"' && cell.Length == 0) isQuoted = true;
            else if (c == ',') Next();
            else if (c == '\n') {
                Next();
                yield return cells;
                // A new list is needed, as the caller may still hold the one just yielded.
                cells = [];
            } else if (c != '\r') cell.Append(c);
        }
        // Text ending in a line end has nothing left over here; without one, the last row is still
        // handed out.
        if (cells.Count == 0 && cell.Length == 0) yield break;
        Next();
        yield return cells;

        void Next() {
            cells.Add(cell.ToString());
            cell.Clear();
        }
    }
}
