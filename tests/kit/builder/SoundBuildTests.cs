/*
 * Builds sounds written as JSON and follows them to the game's sound system. Put writes the
 * sources, Build runs the content builder over them, and the headless app has the output folder as
 * its shipped folder. One test opens the built bundle and bank and plays an event; the other looks
 * at the faults of broken sources. The tone that the constructor writes is there for both.
 */
using Builder;
using Engine;
using Engine.Assets;
using Engine.Sounds;

namespace Kit.Tests;

/// <summary>Sounds that were written as text are heard after they went through bundles and banks.</summary>
public sealed class SoundBuildTests : IDisposable {
    readonly string folder = Directory.CreateTempSubdirectory("sounds").FullName;

    public SoundBuildTests() {
        App.Start(new AppOptions { Mode = AppMode.Headless, PersistentFolder = folder + "/user", ShippedFolder = folder + "/out" });
        Put("sounds/tone.sound.json", """{ "seconds": 1, "layers": [ { "pitch": 440 } ] }""");
    }

    public void Dispose() {
        App.Stop();
        Directory.Delete(folder, true);
    }

    void Put(string file, string text) {
        Directory.CreateDirectory(Path.GetDirectoryName($"{folder}/in/{file}")!);
        File.WriteAllText($"{folder}/in/{file}", text);
    }

    List<Fault> Build() => new ContentBuild(folder + "/in", folder + "/out", folder + "/cache", "", static _ => { }).Run();

    [Fact]
    public void Banks_and_clips_are_heard() {
        // The bank names the tone relative to its own folder, sounds.
        Put("sounds/Town.bank.json", """{ "events": { "Play": [ { "play": "tone.sound.json" } ] } }""");
        Put("things/horn.sound.json", """{ "seconds": 0.5, "layers": [ { "wave": "Saw", "notes": "A3:1" } ] }""");
        Assert.Empty(Build());
        var written = File.GetLastWriteTimeUtc(folder + "/out/VFS/Audio/GeneratedSoundBanks/Android/Town.bnk");
        Assert.Empty(Build());
        // The second build must leave the bank alone; the time of its last write would differ if
        // it had been written again.
        Assert.Equal(written, File.GetLastWriteTimeUtc(folder + "/out/VFS/Audio/GeneratedSoundBanks/Android/Town.bnk"));       // nothing has changed

        Assert.Equal(0.5f, Bundle.Open(folder + "/out/things.bundle")!.Load<SoundClip>("things/horn")!.Duration, 0.001f);
        Sound.Open();
        Sound.AddFolder(folder + "/out/VFS/Audio/GeneratedSoundBanks/Android");
        Sound.LoadBank("Town.bnk").Finish();
        // The event is written "Play" and asked for as "play", so ids must not depend on case.
        // Zero would mean that nothing was started.
        Assert.NotEqual(0u, Sound.Post(Sound.IdOf("play")));
        // The peak is read after some frames because sound has to be mixed before there is a level
        // to measure.
        App.RunFrames(5);
        Assert.Equal(0.8f, Sound.Figures.PeakLeft, 0.01f);
    }

    [Fact]
    public void Faults_name_the_place() {
        Put("sounds/Town.bank.json", "{ \"events\": { \"Play\": [\n { \"play\": \"none.wav\" } ] } }");
        // This bank names the bad sound on its third line, but the fault belongs to the sound
        // itself, on its second line, and must not be told again for the bank.
        Put("sounds/Other.bank.json", "{ \"events\": { \"Play_More\": [\n\n { \"play\": \"bad.sound.json\" } ] } }");
        Put("sounds/bad.sound.json", "{ \"layers\": [ {\n \"notes\": \"H4:1\" } ] }");
        Assert.Equal([("sounds/Town.bank.json", 2), ("sounds/bad.sound.json", 2)], Build().Select(static f => (f.File, f.Line)).Order());
        // One fault is enough to keep the whole bank folder from being written.
        Assert.False(Directory.Exists(folder + "/out/VFS/Audio/GeneratedSoundBanks/Android"));
    }
}
