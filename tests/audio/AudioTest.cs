using System.Reflection;
using System.Text;
using System.Text.Json;
using AK;
using Client.Audio;
using Client.Content;
using Engine;
using Engine.Graphics;
using Engine.Scenes;
using Engine.Sounds;
using Engine.Tests;
using Vexmoor.Base;

namespace Client.Tests.Audio;

/// <summary>The sound manager with a small project of sounds, and a delivery network that answers when the test wants it to.</summary>
public abstract class AudioTest : EngineTest {
    static readonly Dictionary<string, string> project = new() {
        ["Init.bank.json"] = """{ "parameters": { "RPTC_Volume_Master": 70, "RPTC_Volume_BGM": 70, "RPTC_Volume_SFX": 70, "RPTC_Volume_VO": 70, "Near": 0 }, "groups": { "Ground": ["Stone", "Grass"] }, "buses": { "Echo": { "reverb": 1 } } }""",
        ["Town.bank.json"] = """{ "events": { "Bell": [ { "play": "short.sound.json" } ], "Loop": [ { "play": { "file": "long.sound.json", "loops": true } } ], "Gate_Loop": [ { "play": { "file": "long.sound.json", "loops": true } } ], "Gate_End": [ { "play": "short.sound.json" } ], "AMB_Town": [ { "play": { "file": "long.sound.json", "loops": true } } ], "Nothing": [] } }""",
        ["Play_Amb.bank.json"] = """{ "events": { "Play_Amb": [ { "play": { "file": "long.sound.json", "loops": true } } ], "Film": [ { "play": { "input": true } } ], "VideoInput": [ { "play": { "input": true } } ] } }""",
        ["Voices.bank.json"] = """{ "events": { "Hello": [ { "play": { "file": "{language}/hello.sound.json", "loops": true } } ] } }""",
        ["short.sound.json"] = """{ "seconds": 0.1, "layers": [ { "pitch": 440 } ] }""",
        ["long.sound.json"] = """{ "seconds": 1, "loops": true, "layers": [ { "pitch": 440 } ] }""",
        ["English/hello.sound.json"] = """{ "seconds": 1, "loops": true, "layers": [ { "pitch": 300 } ] }""",
        ["French/hello.sound.json"] = """{ "seconds": 1, "loops": true, "layers": [ { "pitch": 900 } ] }"""
    };

    protected readonly string Banks;
    protected readonly Camera Ears;

    /// <summary>Requests for these files wait until <see cref="Deliver"/>.</summary>
    protected string HeldBack = "none";
    readonly List<Action<string>> waiting = [];

    protected static AD_WwiseManager Manager => AD_WwiseManager.Instance;
    protected static int Playing => Sound.Figures.Events;

    protected AudioTest() {
        string source = TemporaryFolder + "/source", vfs = TemporaryFolder + "/VFS";
        Banks = vfs + "/Audio/GeneratedSoundBanks/Android";
        foreach (var (file, text) in project) {
            Directory.CreateDirectory(Path.GetDirectoryName($"{source}/{file}")!);
            File.WriteAllText($"{source}/{file}", text);
        }
        var built = SoundProject.Build(source, Banks);
        File.WriteAllText(vfs + "/Audio/WwiseBankMapping.json", """{ "Android": { "SFX": { "Init.bnk": "0" }, "English": { "Voices.bnk": "1" }, "French": { "Voices.bnk": "2" } } }""");
        RuntimeConst.SetFolders(vfs, TemporaryFolder + "/patch");
        WwiseDefine.LoadDefineData(Definitions(built));
        CoreSetting.m_kResourceLoader = Loader.Make(this);
        AudioManager._kCamera = Ears = new SceneObject("Eye") { Tag = "MainCamera" }.Add<Camera>();
    }

    public override void Dispose() {
        AudioManager.Instance.Uninit();
        CoreSetting.m_kResourceLoader = null;
        base.Dispose();
    }

    static byte[] Definitions(SoundProject built) {
        static object Of(SoundEntry e) => new { e.Id, e.Name, Guid = "", e.Bank };
        return JsonSerializer.SerializeToUtf8Bytes(new {
            Banks = built.Banks.DistinctBy(static b => b.Id).Select(static b => new { b.Id, Name = b.Name + ".bnk", Guid = "", Bank = b.Id }),
            Events = built.Events.Select(Of), GameParameters = built.Parameters.Select(Of), AuxBuses = built.Buses.Select(Of)
        });
    }

    /// <summary>Begins without the files of the game, which only are missed in the log; what the sounds are called is known already.</summary>
    protected void Begin(bool untilReady = true) {
        AudioManager.Instance.Init();
        Errors.Clear();
        if (untilReady) Frames(6);
    }

    protected static void Frames(int count, float seconds = 1 / 60f) {
        int parts = Math.Max(1, (int)(seconds * 4));    // game time doesn't count the rest of a long frame
        for (int i = 0; i < count * parts; i++) {
            App.RunFrames(1, seconds / parts);
            AudioManager.Update();
        }
    }

    /// <summary>Files that were held back arrive, or are told to be missing.</summary>
    protected void Deliver(bool exist = true) {
        HeldBack = "none";
        foreach (var answer in waiting.ToList()) answer(exist ? "there" : "");
        waiting.Clear();
    }

    class Loader : DispatchProxy {
        AudioTest test = null!;

        public static IResourceLoad Make(AudioTest test) {
            var made = Create<IResourceLoad, Loader>();
            ((Loader)(object)made).test = test;
            return made;
        }

        protected override object? Invoke(MethodInfo? method, object?[]? arguments) {
            if (method!.Name != nameof(IResourceLoad.OnLoadCdnFile)) throw new NotSupportedException(method.Name);
            var (file, answer) = ((string)arguments![0]!, (Action<string>)arguments[2]!);
            if (file.Contains(test.HeldBack, StringComparison.Ordinal)) test.waiting.Add(answer); else answer("there");
            return null;
        }
    }
}
