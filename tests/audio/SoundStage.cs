/*
 * Writes a small sound project to disk, builds it into banks and hooks the audio code up to the
 * result, all in the SoundStage constructor. From then on a file request reaches the nested
 * Loader, which answers at once or, if the path contains HeldBack, parks the callback in waiting.
 * Deliver answers what is parked and lifts the hold. The loader and the camera are stored in
 * static members, so a second stage takes them over from the first.
 */
using System.Reflection;
using System.Text;
using System.Text.Json;
using AK;
using Client.Audio;
using Client.Content;
using Engine.Graphics;
using Engine.Scenes;
using Engine.Sounds;
using Vexmoor.Base;

namespace Client.Tests.Audio;

/// <summary>A small project of sounds for the sound manager, and a delivery network that answers when one wants it to.</summary>
public sealed class SoundStage {
    /// <summary>
    /// Keys are paths below the source folder, values the file texts. The looping sounds keep
    /// playing until something stops them, so a count of playing sounds stays steady, while
    /// short.sound.json ends by itself after 0.1 seconds. The two hello sounds differ in pitch, 300
    /// against 900, which tells the languages apart.
    /// </summary>
    static readonly Dictionary<string, string> project = new() {
        ["Init.bank.json"] = """
            {
                "parameters": { "RPTC_Volume_Master": 70, "RPTC_Volume_BGM": 70, "RPTC_Volume_SFX": 70, "RPTC_Volume_VO": 70, "Near": 0 },
                "groups": { "Ground": ["Stone", "Grass"] },
                "buses": { "Echo": { "reverb": 1 } }
            }
            """,
        ["Town.bank.json"] = """
            { "events": {
                "Bell": [ { "play": "short.sound.json" } ],
                "Loop": [ { "play": { "file": "long.sound.json", "loops": true } } ],
                "Gate_Loop": [ { "play": { "file": "long.sound.json", "loops": true } } ],
                "Gate_End": [ { "play": "short.sound.json" } ],
                "Quiet": [ { "stop": "Loop" }, { "set": "Near", "to": 0 } ],
                "AMB_Town": [ { "play": { "file": "long.sound.json", "loops": true } } ],
                "Nothing": []
            } }
            """,
        ["Play_Amb.bank.json"] = """
            { "events": {
                "Play_Amb": [ { "play": { "file": "long.sound.json", "loops": true } } ],
                "Film": [ { "play": { "input": true } } ],
                "VideoInput": [ { "play": { "input": true } } ]
            } }
            """,
        ["Voices.bank.json"] = """{ "events": { "Hello": [ { "play": { "file": "{language}/hello.sound.json", "loops": true } } ] } }""",
        ["short.sound.json"] = """{ "seconds": 0.1, "layers": [ { "pitch": 440 } ] }""",
        ["long.sound.json"] = """{ "seconds": 1, "loops": true, "layers": [ { "pitch": 440 } ] }""",
        ["English/hello.sound.json"] = """{ "seconds": 1, "loops": true, "layers": [ { "pitch": 300 } ] }""",
        ["French/hello.sound.json"] = """{ "seconds": 1, "loops": true, "layers": [ { "pitch": 900 } ] }"""
    };

    public readonly string Banks;
    public readonly Camera Ears;

    /// <summary>Requests for these files wait until <see cref="Deliver"/>.</summary>
    public string HeldBack = "none";
    /// <summary>
    /// Callbacks of held requests in order of arrival, filled by Loader.Invoke and emptied by
    /// Deliver.
    /// </summary>
    readonly List<Action<string>> waiting = [];

    /// <summary>
    /// The order matters: the build reads the files written just before it, and the definitions are
    /// made from what the build returns.
    /// </summary>
    public SoundStage(string folder) {
        string source = folder + "/source", vfs = folder + "/VFS";
        Banks = vfs + "/Audio/GeneratedSoundBanks/Android";
        foreach (var (file, text) in project) {
            // WriteAllText makes no folders, and the hello sounds lie one level deeper than the
            // rest.
            Directory.CreateDirectory(Path.GetDirectoryName($"{source}/{file}")!);
            File.WriteAllText($"{source}/{file}", text);
        }
        var built = SoundProject.Build(source, Banks);
        // Voices.bnk stands under both languages with different values, so its name alone does not
        // settle which one is meant.
        string mapping = """{ "Android": { "SFX": { "Init.bnk": "0" }, "English": { "Voices.bnk": "1" }, "French": { "Voices.bnk": "2" } } }""";
        File.WriteAllText(vfs + "/Audio/WwiseBankMapping.json", mapping, Encoding.UTF8);     // with the mark that some editors put in front
        RuntimeConst.SetFolders(vfs, folder + "/patch");
        WwiseDefine.LoadDefineData(Definitions(built));
        CoreSetting.m_kResourceLoader = Loader.Make(this);
        AudioManager._kCamera = Ears = new SceneObject("Eye") { Tag = "MainCamera" }.Add<Camera>();
    }

    /// <summary>
    /// DistinctBy keeps the first bank of each id, so an id that the build lists more than once is
    /// defined once.
    /// </summary>
    static byte[] Definitions(SoundProject built) {
        static object Of(SoundEntry e) => new { e.Id, e.Name, Guid = "", e.Bank };
        return JsonSerializer.SerializeToUtf8Bytes(new {
            Banks = built.Banks.DistinctBy(static b => b.Id).Select(static b => new { b.Id, Name = b.Name + ".bnk", Guid = "", Bank = b.Id }),
            Events = built.Events.Select(Of), GameParameters = built.Parameters.Select(Of), AuxBuses = built.Buses.Select(Of)
        });
    }

    /// <summary>Files that were held back arrive, or are told to be missing.</summary>
    public void Deliver(bool exist = true) {
        // Lifted before the answers go out, so that a file asked for from inside a callback is
        // answered at once instead of being parked again.
        HeldBack = "none";
        // Loops over a copy, because a callback that leads to another parked request would
        // otherwise change the list under the loop.
        foreach (var answer in waiting.ToList()) answer(exist ? "there" : "");
        waiting.Clear();
    }

    /// <summary>
    /// DispatchProxy derives a class from this one at run time and sends the calls on IResourceLoad
    /// to Invoke. It needs a parameterless constructor, so Make sets the stage afterwards.
    /// </summary>
    class Loader : DispatchProxy {
        SoundStage stage = null!;

        public static IResourceLoad Make(SoundStage stage) {
            var made = Create<IResourceLoad, Loader>();
            ((Loader)(object)made).stage = stage;
            return made;
        }

        protected override object? Invoke(MethodInfo? method, object?[]? arguments) {
            // Other members of the interface throw, so that a new dependency shows up by name
            // instead of getting a silent null.
            if (method!.Name != nameof(IResourceLoad.OnLoadCdnFile)) throw new NotSupportedException(method.Name);
            // The arguments are picked by position, 0 for the file and 2 for the callback, so a
            // changed signature fails here at run time and not in the compiler.
            var (file, answer) = ((string)arguments![0]!, (Action<string>)arguments[2]!);
            if (file.Contains(stage.HeldBack, StringComparison.Ordinal)) stage.waiting.Add(answer); else answer("there");
            return null;
        }
    }
}
