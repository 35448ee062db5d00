/*
 * Tests the engine's services around a game: kept settings, folders, the start itself, language
 * names and the device profile. The settings tests change values, stop and start the engine over
 * the same TemporaryFolder, and then compare what the new run reads, so they pass through the real
 * file. Two of them also find settings.json on disk and overwrite it, to play another program or a
 * damaged disk.
 */
namespace Engine.Tests;

public sealed class ServiceTests : EngineTest {
    /// <summary>
    /// Both runs get the same persistent folder, so a value that outlives this call has come from
    /// the files in it.
    /// </summary>
    void Restart() {
        App.Stop();
        App.Start(new AppOptions { Mode = AppMode.Headless, PersistentFolder = TemporaryFolder });
    }

    [Fact]
    public void Settings_are_kept_between_runs() {
        // The quote and line break in this key, the Chinese key and the empty one below must all
        // survive the way into the JSON file and back.
        Settings.SetInt("a \"key\"\n", -7);
        Settings.SetFloat("部分", 0.1f);
        Settings.SetText("", "text");
        Restart();
        Assert.Equal((-7, 0.1f, "text"), (Settings.GetInt("a \"key\"\n"), Settings.GetFloat("部分"), Settings.GetText("")));
        Assert.Equal((5, "", true, false), (Settings.GetInt("none", 5), Settings.GetText("none"), Settings.Has("部分"), Settings.Has("none")));
        Settings.Clear();
        Restart();
        Assert.False(Settings.Has("部分"));
    }

    [Fact]
    public void Settings_are_written_soon_beside_those_of_another_game() {
        Settings.SetInt("ours", 1);
        Settings.Save();
        string file = Directory.GetFiles(TemporaryFolder, "settings.json", SearchOption.AllDirectories).Single();
        // Since "ours" is not set again after the Save, the later write may change "new" alone and
        // has to take 7 and 2 from the file.
        File.WriteAllText(file, """{ "ours": 7, "theirs": 2 }""");                 // it ran later, and changed both
        Settings.SetInt("new", 3);
        Waiting.Until(() => File.ReadAllText(file).Contains("new"));                // no frame runs, and nobody asks for it
        Restart();
        Assert.Equal((7, 2, 3), (Settings.GetInt("ours"), Settings.GetInt("theirs"), Settings.GetInt("new")));
    }

    [Fact]
    public void Broken_settings_begin_anew() {
        Settings.SetInt("a", 1);
        Settings.Save();
        string file = Directory.GetFiles(TemporaryFolder, "settings.json", SearchOption.AllDirectories).Single();
        // In turn: an object cut off, a list where an object is expected, characters that are no
        // JSON, and an empty file. Each must start, fall back to the given 3 and report the
        // damage.
        foreach (string noise in new[] { "{ \"a\": ", "[1]", "\0\uffff", "" }) {
            File.WriteAllText(file, noise);
            Restart();
            Assert.Equal((3, true), (Settings.GetInt("a", 3), Settings.WereBroken));
        }
        // Writing after the damage must leave a readable file, so the next start reads 2 and no
        // longer reports it.
        Settings.SetInt("a", 2);
        Restart();
        Assert.Equal((2, false), (Settings.GetInt("a"), Settings.WereBroken));
        // A null counts as absent, and a text where a number is asked for yields the caller's 0.5.
        File.WriteAllText(file, "{ \"a\": 4, \"b\": null, \"c\": \"NaN\" }");     // written by hand
        Restart();
        Assert.Equal((4, false, 0.5f), (Settings.GetInt("a"), Settings.Has("b"), Settings.GetFloat("c", 0.5f)));
    }

    [Fact]
    public void Folders_exist_and_are_apart() {
        string[] all = [Folders.Persistent, Folders.Private, Folders.Cache, Folders.Shipped, Folders.Program];
        Assert.Equal(5, all.Distinct().Count());
        Assert.All(all, static f => Assert.True(Directory.Exists(f) && !f.EndsWith('/') && !f.Contains('\\'), f));
    }

    [Fact]
    public void Without_a_place_for_files_the_start_says_so_and_another_one_may_follow() {
        App.Stop();
        // An ordinary file stands where the folder should be, so no folder can be made or used at
        // that path.
        string file = Path.Combine(TemporaryFolder, "file");
        File.WriteAllText(file, "");
        var fault = Assert.Throws<StartException>(() => App.Start(new AppOptions { Mode = AppMode.Headless, PersistentFolder = file }));
        Assert.Contains("writable", fault.Message);
        Assert.False(App.IsStarted);
        Restart();
        // One scene, not two: the failed start must leave nothing behind that the next one adds
        // to.
        Assert.Single(Scenes.Scene.All);
    }

    [Theory]
    [InlineData("de_DE.UTF-8", "German")]
    [InlineData("zh_CN", "ChineseSimplified")]
    [InlineData("zh-Hant-TW", "ChineseTraditional")]
    [InlineData("sr_RS@latin", "SerboCroatian")]
    [InlineData("C.UTF-8", "English")]
    [InlineData("", "English")]
    [InlineData("xx", "Unknown")]
    public void Languages_have_english_names(string locale, string expected) => Assert.Equal(expected, Machine.LanguageOf(locale));

    [Fact]
    public void The_device_is_known_and_tests_may_pretend() {
        var device = DeviceProfile.Desktop;
        Assert.True(device is { IsPhone: false, DeviceId.Length: 32, ProcessorCount: > 0, MemoryMegabytes: > 0 });
        App.Device = DeviceProfile.Phone with { Network = NetworkKind.Mobile };
        Assert.Equal((true, NetworkKind.Mobile), (App.Device.IsPhone, App.Network));
    }
}
