using System.Text;
using Engine.Scenes;
using Engine.Sounds;

namespace Engine.Tests.Sounds;

/// <summary>An open sound engine without a device, whose mixed samples are kept.</summary>
public abstract class SoundTest : EngineTest {
    protected readonly List<float> Left = [], Right = [];
    protected string Banks => Path.Combine(TemporaryFolder, "banks");

    protected SoundTest() {
        Sound.Open();
        Sound.AddFolder(Banks);
        Listen();
    }

    protected void Listen() => Sound.Playback!.Mixer.Mixed = block => {
        for (int i = 0; i < block.Length; i += 2) { Left.Add(block[i]); Right.Add(block[i + 1]); }
    };

    /// <summary>Runs frames, and keeps only what is heard in them.</summary>
    protected void Hear(int frames) {
        Left.Clear();
        Right.Clear();
        App.RunFrames(frames);
    }

    /// <summary>A steady tone of so many seconds as a .wav file.</summary>
    protected static byte[] Tone(float seconds = 1, int pitch = 440, string more = "") =>
        SoundRecipe.Make(ContentNode.Read("tone", Encoding.UTF8.GetBytes($$"""
            { "seconds": {{seconds}}, "volume": 0.5{{more}}, "layers": [ { "pitch": {{pitch}}, "attack": 0 } ] }
            """)));

    protected void Write(string file, string text) => Write(file, Encoding.UTF8.GetBytes(text));

    protected void Write(string file, byte[] bytes) {
        string path = Path.Combine(TemporaryFolder, "source", file);
        Directory.CreateDirectory(Path.GetDirectoryName(path)!);
        File.WriteAllBytes(path, bytes);
    }

    /// <summary>Builds a bank "Test" of the text, and loads it.</summary>
    protected SoundProject Load(string text) {
        Write("Test.bank.json", text);
        var project = SoundProject.Build(Path.Combine(TemporaryFolder, "source"), Banks);
        var request = Sound.LoadBank("Test.bnk");
        request.Finish();
        Assert.Equal(SoundResult.Success, request.Result);
        return project;
    }

    protected static SceneObject At(float x, float z = 0) {
        var made = new SceneObject("thing");
        made.Transform.Position = new(x, 0, z);
        return made;
    }

    protected static uint Post(string name, SceneObject? on = null, Action<uint>? ended = null) => Sound.Post(Sound.IdOf(name), on, ended);

    protected static float Peak(List<float> side) => side.Count == 0 ? 0 : side.Max(MathF.Abs);

    /// <summary>Waves a second, counted where they rise through zero.</summary>
    protected static float Pitch(List<float> side) {
        int first = -1, last = -1, waves = -1;
        for (int i = 1; i < side.Count; i++) if (side[i - 1] <= 0 && side[i] > 0) { if (first < 0) first = i; last = i; waves++; }
        return waves < 1 ? 0 : waves * 48000f / (last - first);
    }
}
