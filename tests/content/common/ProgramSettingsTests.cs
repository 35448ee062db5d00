/*
 * Checks the reading of the settings file that people write by hand, and the messages they get for
 * mistakes. Each test has a temporary folder of its own, into which it writes settings and key
 * files before it asks ProgramSettings about them.
 */
using Client.Content;

namespace Content.Tests;

/// <summary>What whoever runs games and servers writes beside them, and what they hear of a slip.</summary>
public sealed class ProgramSettingsTests : IDisposable {
    readonly string folder = Directory.CreateTempSubdirectory("settings").FullName;

    public void Dispose() => Directory.Delete(folder, true);

    void Write(string text) => File.WriteAllText(Path.Combine(folder, ProgramSettings.FileName), text);

    [Fact]
    public void They_are_written_as_people_write() {
        // A missing file means no settings and isn't an error.
        Assert.Empty(ProgramSettings.Read(folder));
        Write("""
            {
              "town_server": "bay.example:20000",     // where the town is
              "town_port": 20000,
            }
            """);
        var found = ProgramSettings.Read(folder);
        Assert.Equal(("bay.example:20000", "20000"), (found["town_server"].ToString(), found["town_port"].ToString()));
    }

    [Theory]
    [InlineData("{\n  \"town_port\": 20000\n  \"listen\": \"any\"\n}", "from line 3 on")]
    [InlineData("", "from line 1 on")]
    [InlineData("[1]", "must begin with {")]
    public void A_slip_is_told_with_its_place(string text, string told) {
        Write(text);
        Assert.Contains(told, Assert.Throws<FormatException>(() => ProgramSettings.Read(folder)).Message);
    }

    [Fact]
    public void A_name_that_is_nearly_a_usual_one_is_told() =>
        Assert.Equal(["\"twon_port\" in settings.json is no setting: write \"town_port\""],
            ProgramSettings.Slips(["town", "twon_port", "client_config", "token", "FirstDownloadDynamicRes"]));

    [Fact]
    public void A_key_is_a_text_or_a_file() {
        const string key = "-----BEGIN PUBLIC KEY-----\nAA==\n-----END PUBLIC KEY-----\n";
        File.WriteAllText(Path.Combine(folder, "town.pem"), key);
        File.WriteAllText(Path.Combine(folder, "notes.txt"), "none");
        Assert.Equal(key, ProgramSettings.Key(folder, "gate_key", key));
        Assert.Equal(key, ProgramSettings.Key(folder, "gate_key", "town.pem"));
        // One file exists without holding a key, the other doesn't exist. Both messages name the
        // setting, so that its writer can find it.
        foreach (string wrong in new[] { "notes.txt", "missing.pem" })
            Assert.Contains("\"gate_key\"", Assert.Throws<FormatException>(() => ProgramSettings.Key(folder, "gate_key", wrong)).Message);
        File.WriteAllText(Path.Combine(folder, ProgramSettings.ReleaseName), "{ \"gate_key\": \"missing.pem\" }");          // nothing that a player has written
        // The release's own file now holds the same value, so the message begins with the missing
        // file and not with the setting.
        Assert.StartsWith("missing.pem is missing", Assert.Throws<FormatException>(() => ProgramSettings.Key(folder, "gate_key", "missing.pem")).Message);
    }
}
