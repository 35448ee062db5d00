/*
 * Tests GS_Debug: what it writes to its log file, what it passes to listeners and how it copes
 * with bad input and a failing disk. The constructor starts logging into a folder of the test's
 * own. Most checks read the file through Saved, which ends logging first. Errors also reach the
 * engine's log, so tests that cause them take or clear them there.
 */
using Engine;
using Engine.Tests;
using Vexmoor;

namespace Base.Tests;

public sealed class LogTests : EngineTest {
    readonly string folder;

    public LogTests() {
        folder = TemporaryFolder + "/Logs";
        GS_Debug.InitLogging(true, true, folder);
    }

    public override void Dispose() {
        GS_Debug.UnregisterLogMessageReceive();
        // The switch is static and one test turns it off, so it is set back for those that follow.
        GS_Debug.m_bShowLog = true;
        base.Dispose();
    }

    /// <summary>What the file holds once logging has ended.</summary>
    List<string> Saved() {
        // Ending logging comes first, so that messages still waiting are in the file when it is
        // read. Exactly one file must be in the folder.
        GS_Debug.UnregisterLogMessageReceive();
        return [.. File.ReadAllLines(Assert.Single(Directory.GetFiles(folder)))];
    }

    [Fact]
    public void A_message_is_a_time_a_kind_and_its_text() {
        GS_Debug.RegisterLogMessageReceive();           // again: neither a second file nor every line twice
        GS_Debug.LogError("x");
        GS_Debug.Log("héllo {0}", "wörld");
        string text = File.ReadAllText(GS_Debug.m_kFilePath!);
        Assert.StartsWith($"Create log success - {folder}/", text);
        Assert.Matches(@"/\d{4}(_\d\d){5}_P\d+_Player\.log$", GS_Debug.m_kFilePath);

        var lines = Saved();
        // Two leading lines, then three for each of the two messages: time, kind and text.
        Assert.Equal(8, lines.Count);
        Assert.Matches(@"^\d{4}-\d\d-\d\d \d\d:\d\d:\d\d\.\d{3}$", lines[2]);
        Assert.Equal(["类型:Error", "x"], lines[3..5]);
        Assert.Equal(["类型:Log", "héllo wörld"], lines[6..8]);
        TakeError();
    }

    [Fact]
    public void The_logs_of_long_ago_go() {
        GS_Debug.UnregisterLogMessageReceive();
        string now = Assert.Single(Directory.GetFiles(folder));
        for (int day = 10; day < 50; day++) File.WriteAllText($"{folder}/2020_01_{day}_00_00_00_P1_Player.log", "");
        File.WriteAllText($"{folder}/notes.txt", "");
        GS_Debug.InitLogging(true, true, folder);
        var left = Directory.GetFiles(folder).Order(StringComparer.Ordinal).Select(Path.GetFileName).ToList();
        // Of the 40 old logs, days 10 to 49, the first twelve are gone: 22 to 49 remain, which is
        // 28. The days need not be real dates, as only the order of the names counts here.
        Assert.Equal(("2020_01_22_00_00_00_P1_Player.log", 28), (left[0], left.Count(static name => name!.StartsWith("2020", StringComparison.Ordinal))));
        Assert.Contains(Path.GetFileName(now), left);
        // Its name is not that of a log, so the clearing leaves it alone.
        Assert.Contains("notes.txt", left);
    }

    [Fact]
    public void What_fails_in_each_frame_is_told_by_its_number() {
        // A repeated message is written at its 1st, 10th and 100th time, here at i = 0, 9 and 99,
        // with "between" at 0 and 50. Repeats are told by their first line alone, so the stack
        // appears once.
        for (int i = 0; i < 100; i++) {
            GS_Debug.LogError("first\nits stack");
            GS_Debug.LogError("second");
            if (i % 50 == 0) GS_Debug.Log("between");
        }
        for (int i = 0; i < 3; i++) GS_Debug.LogError("second");
        Errors.Clear();
        var saved = Saved();
        // 100 and 3 more make 103, told when logging ends. "first" stopped at 100, which had been
        // written already, and gets no closing line.
        Assert.Matches(@"^second \(103 times, the last at \d\d:\d\d:\d\d\.\d{3}\)$", saved[^1]);
        Assert.Equal(["first", "its stack", "second", "between", "first (10 times)", "second (10 times)", "between", "first (100 times)", "second (100 times)"],
            saved[..^1].Where(static line => char.IsAsciiLetterLower(line[0])));
    }

    [Fact]
    public void What_fails_for_each_of_many_in_every_frame_fills_no_disk() {
        // The 300 texts take turns, so the same one never comes twice in a row and comparing with
        // only the previous message would not help. 60,000 messages shrink to 1200 lines.
        for (int frame = 0; frame < 200; frame++)
            for (int thing = 0; thing < 300; thing++) GS_Debug.LogError($"{thing} has no place");
        Errors.Clear();
        Assert.Equal(300 * 4, Saved().Count(static line => line.Contains("has no place")));          // the 1st, 10th, 100th time, and how often it came
    }

    [Fact]
    public void Lines_of_all_threads_arrive_whole() {
        Parallel.For(0, 4, thread => {
            for (int i = 0; i < 500; i++) GS_Debug.LogWarning($"thread {thread} line {i} 汉字🙂");
        });
        App.RunFrames(1);
        var lines = Saved().Where(l => l.StartsWith("thread ", StringComparison.Ordinal)).ToList();
        Assert.Equal(2000, lines.Count);
        Assert.All(lines, l => Assert.EndsWith(" 汉字🙂", l));
        // Lines of different threads may mix, but those of one thread must keep their order. The
        // digit at place 7, right behind "thread ", tells whose line it is.
        for (int thread = 0; thread < 4; thread++)
            Assert.Equal(Enumerable.Range(0, 500).Select(i => $"thread {thread} line {i} 汉字🙂"), lines.Where(l => l[7] - '0' == thread));
    }

    [Theory]
    [InlineData("a", 20000, 16384)]
    [InlineData("a🙂", 8192, 16384)]                    // three units each: the cut would go through a character
    public void A_very_long_line_is_cut_between_characters(string part, int times, int most) {
        string text = string.Concat(Enumerable.Repeat(part, times));
        // The cast picks the overload that takes an object.
        GS_Debug.Log((object)text);
        string line = Saved()[^1];
        // One unit less is allowed, because a surrogate pair at the limit is left out whole.
        Assert.InRange(line.Length, most - 1, most);
        Assert.StartsWith(line, text);
    }

    [Fact]
    public void Text_with_braces_is_no_format() {
        GS_Debug.Log("{\"a\":1}");
        // Not a valid format, so the text is kept as it stands and the argument is dropped.
        GS_Debug.Log("{0} {1} {", "one");
        GS_Debug.AddRedLog("{a}");
        Assert.Equal("{b}", Assert.Throws<Exception>(() => GS_Debug.Assert(false, "{b}")).Message);
        // Each message takes three lines and its text is the last of them, hence steps of three.
        var lines = Saved();
        Assert.Equal(["{\"a\":1}", "{0} {1} {", "<color=red>{a}</color>"], [lines[3], lines[6], lines[9]]);
    }

    sealed class Nameless { public override string ToString() => throw new InvalidOperationException("no name"); }

    [Fact]
    public void Nothing_that_is_logged_throws_or_takes_other_lines_along() {
        Engine.Log.Info(null!);
        GS_Debug.Log("behind it");
        GS_Debug.Log(new Nameless());
        GS_Debug.Log("{0} of {1}", 1, new Nameless());
        // A null format must not throw, and it adds nothing to the three failures counted below.
        GS_Debug.LogFormat(LogKind.Info, true, null!, 5);
        GS_Debug.LogString(LogKind.Info, true, "a", null, new Nameless());
        string text = string.Join('\n', Saved());
        Assert.Contains("behind it", text);
        // Splitting yields one piece more than there are matches. The three are the calls that
        // were given a Nameless; each leaves its exception's text in the file in place of
        // throwing.
        Assert.Equal(3, text.Split("InvalidOperationException: no name").Length - 1);
    }

    [Fact]
    public void What_is_not_shown_is_not_written() {
        var seen = new List<string>();
        // Registered first, so that its exception would keep the second listener from hearing
        // anything if it were let through.
        GS_Debug.RegisterCustomLogFunc(static (_, _, _) => throw new InvalidOperationException("This one fails; the next one hears all the same"));
        GS_Debug.RegisterCustomLogFunc((text, _, kind) => seen.Add($"{kind} {text}"));
        GS_Debug.m_bShowLog = false;
        GS_Debug.Log("a");
        GS_Debug.AddBlueLog("a");
        // True lets the text through although the switch is off, but not for the kind Assert
        // below. Warnings come through without it.
        GS_Debug.LogFormat(LogKind.Info, true, "forced");
        GS_Debug.LogFormat(LogKind.Assert, true, "never");
        GS_Debug.LogWarning("warning");
        GS_Debug.LogException(new Exception("not in this environment"));
        Assert.Equal(["Info forced", "Warning warning"], seen);
    }

    [Fact]
    public void Logging_goes_on_after_a_stop_and_after_the_folder_went() {
        GS_Debug.Log("one");
        GS_Debug.DeleteAllLogFiles();
        Assert.False(GS_Debug.OpenFile());
        GS_Debug.Log("two");
        // Writes out what is waiting, so the file can be read at once while logging goes on.
        GS_Debug.WriteAllLog();
        Assert.Equal("two", File.ReadAllLines(GS_Debug.m_kFilePath!)[^1]);

        GS_Debug.UnregisterLogMessageReceive();
        GS_Debug.Log("unheard");
        GS_Debug.RegisterLogMessageReceive();
        GS_Debug.Log("three");
        // No WriteAllLog here: the line has to reach the file by itself. The line break in the
        // comparison makes sure that it is there in full.
        Waiting.Until(() => ReadShared().EndsWith("three\n", StringComparison.Ordinal));
        Assert.DoesNotContain("unheard", ReadShared());
        Assert.Contains("two", string.Concat(Directory.GetFiles(folder).Select(File.ReadAllText)));     // also within the same second

        string ReadShared() {
            // Shares writing and deletion too, so that reading does not get in the way of logging
            // that is still under way.
            using var reader = new StreamReader(new FileStream(GS_Debug.m_kFilePath!, FileMode.Open, FileAccess.Read, FileShare.ReadWrite | FileShare.Delete));
            return reader.ReadToEnd();
        }
    }

    [Fact]
    public void A_disk_that_takes_nothing_is_reported_once() {
        GS_Debug.UnregisterLogMessageReceive();
        File.WriteAllText(TemporaryFolder + "/file", "");
        // The folder's name belongs to a file, so no log can be created in it.
        GS_Debug.InitLogging(true, true, TemporaryFolder + "/file");
        Assert.StartsWith("Failed create log: ", TakeError());
        // Three rounds try to write and fail, yet a single report is expected, or a full disk
        // would flood the log with its own complaints.
        for (int i = 0; i < 3; i++) {
            GS_Debug.Log("lost");
            GS_Debug.WriteAllLog();
        }
        App.RunFrames(1);
        Assert.StartsWith("Failed write log: ", TakeError());
    }
}
