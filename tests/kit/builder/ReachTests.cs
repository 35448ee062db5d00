/*
 * Checks which files a release takes along when a launch script names them in various ways. Make
 * turns a path and a text into an imported file on disk, and Reach.From gets a fixed set of such
 * files with the script among them. Its answer is compared by the paths it keeps, in the order
 * they were given, and by the lines of its notes. A null answer stands for a game that is taken
 * whole.
 */
using System.Text;
using Builder;
using Engine;
using Engine.Assets;
using Engine.Graphics;
using Engine.Scenes;
using Engine.Videos;

namespace Kit.Tests;

/// <summary>What goes along in a release, by how scripts name it.</summary>
public sealed class ReachTests : IDisposable {
    /// <summary>
    /// Near misses are here on purpose: stamp1 is a picture and stamp2 a text, and t1 has no t2, so
    /// a pattern that takes too much or too little shows up in the expected list.
    /// </summary>
    static readonly string[] all = [
        "town.scene.json", "menu.scene.json", "t1.scene.json", "people/town.txt", "scripts/bay/figure.lua", "scripts/tide/night1.lua", "scripts/tide/night2.lua",
        "tide/lamp1.txt", "tide/lamp2.txt", "game/sign.png", "game/sign@korean.png", "game/sign@hd.png", "game/stamp1.png", "game/stamp2.txt",
        "videos/storm.avi", "videos/isle.film.json"
    ];

    readonly string folder = Directory.CreateTempSubdirectory("reach").FullName;

    public void Dispose() => Directory.Delete(folder, true);

    Imported Make(string path, string text = "") {
        // The slashes become plus signs so that the files lie flat in one folder and no subfolder
        // has to be made; the asset keeps its real path.
        string file = Path.Combine(folder, path.Replace('/', '+'));
        File.WriteAllText(file, text);
        // The kind follows from what stands after the first dot, so "videos/isle.film.json" gives
        // "film.json" and a video, not a text. A path without a dot would throw here.
        string kind = path.Split('.', 2)[1] switch {
            "scene.json" => nameof(Scene), "png" => nameof(Texture2D), "avi" or "film.json" => nameof(VideoClip), _ => nameof(TextAsset)
        };
        return new(path, file, [], [], [new(file, 0, Encoding.UTF8.GetByteCount(text), path, AssetData.RequestNameOf(path), kind, false, "")]);
    }

    /// <summary>
    /// Each case has a script, the paths it should bring along, and the line of the one note
    /// expected, where 0 means that there is none.
    /// </summary>
    [Theory]
    // With a picture go its variants, and a name that goes on takes what begins and ends so.
    [InlineData("load 'sign.png'", "game/sign.png game/sign@korean.png game/sign@hd.png")]
    [InlineData("for n = 1, 2 do load('stamp' .. n .. '.png') end", "game/stamp1.png")]
    [InlineData("load(string.format('stamp%d.txt', 2))", "game/stamp2.txt")]
    [InlineData("for n = 1, 2 do require('tide.night' .. n) end", "scripts/tide/night1.lua scripts/tide/night2.lua")]
    [InlineData("local late <const> = 'tide.night' pcall(require, late .. n)", "scripts/tide/night1.lua scripts/tide/night2.lua")]
    [InlineData("VideoManager.Instance:Play('storm.avi', '') VideoManager.Instance:Play('isle.avi', '')", "videos/storm.avi videos/isle.film.json")]
    // A word is a scene where one is loaded by it, also by a detour.
    [InlineData("local function text(of) return Asset.load('people/' .. of, TextAsset).text end TownWorld(text 'town')", "people/town.txt")]
    [InlineData("local first = { 'menu' } function go(n) Scene.load(first[n]) end print 'town'", "menu.scene.json")]
    [InlineData("for n = 1, 2 do Scene.load('t' .. n) end", "t1.scene.json")]
    [InlineData("each({ 'menu' }, function(name) Scene.load(name) end)", "menu.scene.json")]
    [InlineData("for _, row in ipairs(Asset.rows 'tide/ways') do Scene.load(row.to) end", "menu.scene.json tide/ways.txt")]
    // What comes from elsewhere is told with its line.
    [InlineData("local x\nScene.load(Settings.getText('menu', ''))", "", 2)]
    [InlineData("world.Came:add(function(who)\n\nAsset.load(who.Look, ObjectTemplate) end)", "", 3)]
    [InlineData("local name = io.read()\nload 'tide/lamp1'\nUT_ResourceLoadManager.Instance:LoadUObjectAsync(name .. '.png')", "tide/lamp1.txt", 3)]
    public void A_release_has_what_scripts_name(string script, string files, int told = 0) {
        // The ways name both menu and town, yet the case that loads row.to expects the menu scene
        // alone: one column counts, not each word of the file.
        Imported[] given = [Make("tide/ways.txt", "home menu town"), Make("scripts/launch.lua", script)];
        // The script goes last because the next line drops the last file from the answer: it is
        // the start of the search and would otherwise stand in each expected list.
        var reach = Reach.From([.. all.Select(path => Make(path)), .. given], "game/", folder)!;
        Assert.Equal(files, string.Join(' ', reach.Files.SkipLast(1).Select(static f => f.Path)));
        Assert.Equal(told == 0 ? [] : [told], reach.Notes.Select(static n => n.Line));
    }

    /// <summary>
    /// Both cases require the figure script; what differs is whether 'town' is loaded as a scene or
    /// passed to text.
    /// </summary>
    [Theory]
    [InlineData("require 'bay.figure' Scene.load 'town'", true)]
    [InlineData("require 'bay.figure' text 'town'", false)]
    public void Whoever_plays_in_the_town_of_the_sample_game_has_all_of_it(string script, bool isWhole) =>
        Assert.Equal(isWhole, Reach.From([Make("scripts/launch.lua", script), .. all.Select(path => Make(path))], "game/", folder) == null);
}
