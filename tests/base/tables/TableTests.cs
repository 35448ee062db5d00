/*
 * Exercises the SQLite wrapper against real database files. Before each test the constructor has
 * the manager create and open test.db with an empty item table, and Dispose shuts the manager down
 * again. Tests get their data from Fill and compare whole results through Rows, which flattens a
 * reader into one string. Errors that the manager logs rather than throws are fetched with
 * TakeError.
 */
using Client.Base;
using Engine;
using Engine.Tests;
using Microsoft.Data.Sqlite;

namespace Base.Tests;

public sealed class TableTests : EngineTest {
    readonly SqliteManager manager;
    readonly SqliteAccess table;

    public TableTests() {
        manager = SqliteManager.Instance;
        manager.Init();
        manager.ConnectOrCreateDataBase("test.db");
        table = manager.OpenDataBase("test.db")!;
        table.CreateTableIfNotExists("item", ["id", "name"], ["INTEGER PRIMARY KEY", "TEXT"]).Close();
    }

    public override void Dispose() {
        manager.OnDestory();
        base.Dispose();
    }

    /// <summary>
    /// Puts commas between columns and spaces between rows, then closes the reader. A NULL becomes
    /// empty text, so a row can end in a comma.
    /// </summary>
    static string Rows(SqliteDataReader reader) {
        var rows = new List<string>();
        while (reader.Read()) rows.Add(string.Join(",", Enumerable.Range(0, reader.FieldCount).Select(i => reader.GetValue(i))));
        reader.Close();
        return string.Join(" ", rows);
    }

    /// <summary>
    /// The three rows show three spellings: a quoted literal loses its quotes, a bare word is taken
    /// as text, and InsertIntoSpecific stores what it is given, quotes included.
    /// </summary>
    void Fill() {
        table.Insert("item", ["1", "'sword'"]).Close();
        table.Insert("item", ["2", "shield"]).Close();
        table.InsertIntoSpecific("item", ["name", "id"], ["'it''s'", "3"]);
    }

    [Fact]
    public void Rows_are_stored_changed_and_found() {
        Fill();
        Assert.Equal("1,sword 2,shield 3,'it''s'", Rows(table.ReadFullTable("item")));
        Assert.Equal("3", Rows(table.SelectCount("item")));
        Assert.Equal("3,'it''s' 2,shield 1,sword", Rows(table.SelectOrderDESC("item", "id")));
        Assert.Equal("2,shield 3,'it''s'", Rows(table.Select("item", "id", ">", "1")));
        // The conditions are joined with AND: all three ids are at least 1, but one name begins
        // with "sh".
        Assert.Equal("shield", Rows(table.SelectWhere("item", ["name"], ["id", "name"], [">=", " LIKE "], ["1", "sh%"])));

        table.Update("item", ["name", "id"], ["'axe'", "9"], "id", "1").Close();
        // Here the conditions are joined with OR: no row is called "nothing", and row 2 goes all
        // the same.
        table.Delete("item", ["id", "name"], ["2", "'nothing'"]).Close();
        Assert.Equal("3,'it''s' 9,axe", Rows(table.SelectOrderASC("item", "id")));
        table.DeleteContents("item").Close();
        Assert.Equal("0", Rows(table.SelectCount("item")));
        table.DropTable("item").Close();
        Assert.Throws<SqliteException>(() => table.DropTable("item"));
    }

    /// <summary>
    /// Text that reads as a number is stored as one, and anything else as text. A whole number too
    /// large for 64 bits becomes a real. One enclosing pair of quotes is dropped, and quotes inside
    /// it stay.
    /// </summary>
    [Theory]
    [InlineData("'a'b'", "a'b", "text")]
    [InlineData("12", "12", "integer")]
    [InlineData("12\n", "12\n", "text")]
    [InlineData("-1.5e3", "-1500", "real")]
    [InlineData("99999999999999999999", "1E+20", "real")]
    [InlineData("1.", "1.", "text")]
    [InlineData("NaN", "NaN", "text")]
    [InlineData("x'); DROP TABLE item; --", "x'); DROP TABLE item; --", "text")]
    public void A_value_is_what_it_is_written_as(string written, string value, string kind) {
        // A column without a declared type converts nothing, so typeof shows the type in which the
        // value arrived.
        table.CreateTableIfNotExists("any", ["v"], [""]).Close();
        table.Insert("any", [written]).Close();
        Assert.Equal($"{value},{kind}", Rows(table.ExecuteQuery("SELECT v, typeof(v) FROM any")));
        Assert.Equal(value, Rows(table.Select("any", "v", "=", written)));
    }

    [Fact]
    public void A_name_cannot_begin_another_statement() {
        Fill();
        Assert.Throws<SqliteException>(() => table.ReadFullTable("item; DROP TABLE item"));
        Assert.Throws<SqliteException>(() => table.Delete("item", ["1=1 OR id --"], ["5"]));
        Assert.Throws<SqliteException>(() => table.SelectOrderASC("item", "\"id"));
        // Brackets, aliases, quoted names and function calls remain allowed as names, and a
        // semicolon is harmless as a value: no name equals ";", so all rows match.
        Assert.Equal("1 2 3", Rows(table.SelectWhere("[item] AS i", ["i.\"id\""], ["lower(name)"], [" <> "], [";"])));
    }

    [Fact]
    public void Lists_that_do_not_fit_run_nothing() {
        Assert.Contains("columns.Length != colType.Length", Assert.Throws<SqliteException>(() => table.CreateTableIfNotExists("t", ["a"], [])).Message);
        Assert.Contains("columns.Length != values.Length", Assert.Throws<SqliteException>(() => table.InsertIntoSpecific("item", ["id"], [])).Message);
        Assert.Contains("col.Length != operation.Length != values.Length",
            Assert.Throws<SqliteException>(() => table.SelectWhere("item", ["*"], ["id"], ["="], [])).Message);
        // These two report a mismatch with another exception type than the calls above.
        Assert.Throws<IndexOutOfRangeException>(() => table.Insert("item", []));
        Assert.Throws<IndexOutOfRangeException>(() => table.Delete("item", ["id"], ["1", "2"]));
    }

    [Fact]
    public void Databases_are_files_of_one_folder() {
        string folder = Folders.Persistent + "/SQLiteDB/";
        Assert.Equal(folder, manager.dbFolderPath);
        // Connecting again to an open database must keep the existing access object.
        manager.ConnectOrCreateDataBase("test.db");
        Assert.Same(table, manager.OpenDataBase("test.db"));
        manager.OnDestory();
        File.WriteAllText(folder + "notes.txt", "");
        manager.Init();
        // Init picks up the databases it finds in the folder and passes over notes.txt.
        Assert.Equal(["test.db"], manager.dbMap.Keys);
        manager.CloseDataBase("test.db");
        Assert.Null(manager.OpenDataBase("test.db"));
        Assert.Equal("Database [test.db] has not created or loaded.", TakeError());
        File.Delete(folder + "test.db");                // closed means closed

        // A name has to be a plain file name: separators, parent folders, an empty name and
        // SQLite's in-memory name are refused, and nothing enters the map.
        foreach (var name in (string[])["../out.db", "/tmp/out.db", "a\\b.db", "..", "", ":memory:"]) {
            manager.ConnectOrCreateDataBase(name);
            Assert.Contains("was refused", TakeError());
        }
        Assert.Empty(manager.dbMap);
    }

    [Fact]
    public void A_reader_that_nobody_closes_is_in_nobodys_way() {
        Fill();
        // This reader is left open on purpose, with two columns of the same name and a second
        // result set whose column name holds a quote.
        var rows = table.ExecuteQuery("SELECT id, name AS id FROM item; SELECT 'x' AS \"a\"\"b\"");
        Assert.True(rows.Read());
        // A second connection to the same file, which must be able to write while the reader is
        // open.
        var other = new SqliteAccess($"URI=file:{manager.dbFolderPath}test.db", "test.db");
        other.Insert("item", ["4", null!]).Close();
        other.CloseSqlConnection();
        Assert.Equal("4,", Rows(table.Select("item", "id", "=", "4")));
        table.DropTable("item").Close();
        // The table is gone by now, yet the reader still delivers its second row, so its results
        // cannot depend on the table any more.
        Assert.True(rows.Read());
        Assert.Equal(("id", "INTEGER", 2, "shield"), (rows.GetName(1), rows.GetDataTypeName(0), rows.GetInt32(0), rows.GetString(1)));
        Assert.True(rows.NextResult() && rows.Read());
        Assert.Equal(("a\"b", "x"), (rows.GetName(0), rows.GetString(0)));
    }

    [Fact]
    public void A_file_that_is_no_database_is_put_aside() {
        File.WriteAllText(manager.dbFolderPath + "broken.db", new string('x', 5000));
        manager.ConnectOrCreateDataBase("broken.db");
        manager.OpenDataBase("broken.db")!.CreateTableIfNotExists("item", ["id"], ["INTEGER"]).Close();
        // The unreadable file keeps its content under a longer name, and a usable database takes
        // its place.
        Assert.StartsWith("xxx", File.ReadAllText(manager.dbFolderPath + "broken.db.broken"));
        Directory.CreateDirectory(manager.dbFolderPath + "folder.db");
        manager.ConnectOrCreateDataBase("folder.db");
        Assert.Contains("could not be opened", TakeError());
        // A failed opening still leaves an access object behind; it throws when it is used.
        Assert.Throws<InvalidOperationException>(() => manager.OpenDataBase("folder.db")!.ReadFullTable("item"));
    }

    [Theory]
    [InlineData("", "")]
    [InlineData("a'b", "a''b")]
    [InlineData("'a'b'", "'a''b'")]
    public void Quotes_are_doubled_inside(string raw, string escaped) => Assert.Equal(escaped, table.Transfer(raw));
}
