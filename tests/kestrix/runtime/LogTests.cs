using System.Buffers;
using System.Text;
using Kestrix.Logging;

namespace Kestrix.Tests.Runtime;

public sealed class LogTests : IDisposable {
    readonly string folder = Directory.CreateTempSubdirectory("kestrix-log-").FullName;

    public void Dispose() {
        Log.SetLogger(null);
        Directory.Delete(folder, true);
    }

    static string Format(in LogEntry entry) {
        var writer = new ArrayBufferWriter<byte>();
        LogManager.CreateCustomBriselFormatter().FormatLogEntry(writer, entry);
        return Encoding.UTF8.GetString(writer.WrittenSpan);
    }

    [Fact]
    public void Lines_have_one_fixed_form() {
        var time = new DateTime(2026, 12, 18, 9, 5, 7).AddTicks(1234560);
        string n = Environment.NewLine;
        Assert.Equal($"[2026-12-18 09:05:07.123456][Info][7][0][] 中{{0}}{n}",
            Format(new LogEntry(time, LogLevel.Information, "", 7, 0, "中{0}", null)));
        Assert.Equal($"[2026-12-18 09:05:07.123456][Fatal]Net[7][Foo.cs:12][Bar][3][] x{n}System.Exception: outer{n} ---> " +
                     $"System.FormatException: inner{n}   --- End of inner exception stack trace ---{n}",
            Format(new LogEntry(time, LogLevel.Critical, "Net", 7, 3, "x", new Exception("outer", new FormatException("inner"))) {
                FilePath = "/a/b\\Foo.cs", LineNumber = 12, MemberName = "Bar"
            }));
    }

    [Fact]
    public void The_facade_names_its_caller_and_formats_only_what_is_admitted() {
        LogManager.Instance.Initialize(new LogManagerInitOptions { LogType = LogType.None, LogLevel = LogLevel.Warning });
        var written = new StringBuilder();
        Log.SetLogger(new Lines(written));
        Log.Info($"{Fail()}");
        Log.Warn("{0}", "/src/Foo.cs", "Bar", 12);
        LogManager.Instance.Initialize(new LogManagerInitOptions { LogType = LogType.None }); // the other tests' level
        Assert.Equal("Warning [Foo.cs:12][Bar]{0}\n", written.ToString());

        static string Fail() => throw new InvalidOperationException("formatted in vain");
    }

    sealed class Lines(StringBuilder written) : ILogger {
        public bool IsEnabled(LogLevel level) => true;

        public void Log<TState>(LogLevel level, int eventId, TState state, Exception? exception, Func<TState, Exception?, string> formatter) =>
            written.Append($"{level} {formatter(state, exception)}\n");
    }

    [Fact]
    public void Files_follow_one_another_when_full_and_lose_nothing() {
        using (var output = new RollingFileOutput(folder, "kestrixsharp", 1, 4)) {
            for (int i = 0; i < 100; i++) output.Log(LogLevel.Information, 0, $"line {i}", null, (text, _) => text);
        }
        string day = DateTime.Now.ToString("yyyy-MM-dd");
        string[] files = [.. Enumerable.Range(0, Directory.GetFiles(folder).Length).Select(i => $"{folder}/kestrixsharp_{day}_{i}.log")];
        Assert.InRange(files.Length, 4, 9);
        Assert.All(files, file => Assert.InRange(new FileInfo(file).Length, 1, 1200));
        Assert.Equal(Enumerable.Range(0, 100).Select(i => $"line {i}"), files.SelectMany(File.ReadAllLines).Select(line => line.Split("] ")[1]));
    }

    [Fact]
    public void A_folder_that_cannot_be_made_ends_the_file_alone() {
        string taken = Path.Combine(folder, "taken");
        File.WriteAllText(taken, "");
        LogManager.Instance.Initialize(new LogManagerInitOptions { LogType = LogType.None, LogDir = Path.Combine(taken, "logs") });
        for (int i = 0; i < 20_000; i++) Log.Info("more than may wait");
        LogManager.Instance.Initialize(new LogManagerInitOptions { LogType = LogType.None });
    }

    [Theory]
    [InlineData("""{ "LogType": "engine", "LogLevel": "warning", "LogDir": "logs", "LogMaxSizeKB": 1 }""", LogType.Engine, LogLevel.Warning, true)]
    [InlineData("""{ "LogType": 0, /* by number */ "LogLevel": 3, }""", LogType.None, LogLevel.Warning, false)]
    [InlineData("null", LogType.BriselConsole, LogLevel.Debug, false)]
    [InlineData("{ broken", LogType.BriselConsole, LogLevel.Debug, false)]
    public void The_configuration_sets_type_level_and_folder(string json, LogType type, LogLevel level, bool folder) {
        string path = Path.Combine(this.folder, "log.json");
        File.WriteAllText(path, json);
        LogManagerInitOptions options = LogManager.ParseLogConfig(path);
        Assert.Equal((type, level, folder ? Path.Combine(this.folder, "logs") : null, 10240, 10000),
            (options.LogType, options.LogLevel, options.LogDir, options.LogMaxSizeKB, options.BackgroundBufferCapacity));
    }
}
