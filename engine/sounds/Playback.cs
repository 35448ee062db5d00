/*
 * Turns posted events and clips into voices for the mixer, and keeps each posting open until its
 * last voice and last delayed step are over. Post and Play make a Playing whose Left counts both;
 * at 0, End moves it from playings to over, where TellEnds calls its callback and makes it a spare
 * one. The frame loop calls Report for what is due or over, and Follow to aim the voices before
 * BeginMix. Without a device a job may then use owed and block until EndMix.
 */
using Engine.Jobs;

namespace Engine.Sounds;

/// <summary>Everything that plays between opening and closing: starts voices, works out their attenuation by distance, reports their ends.</summary>
sealed class Playback {
    const float LastFade = 0.2f;                        // seconds that the sounds of scripts still have when these have ended
    const float Widest = 0.8f;                          // what is right beside one ear is heard by the other, too, 16 dB softer

    readonly List<Playing> playings = [], over = [];
    readonly List<Voice> voices = [], byLoudness = [];
    /// <summary>
    /// Due is compared with Time.Real. Infinity stands for a step that waits for its place to be
    /// enabled; Arrive turns that into 0, which is due at once.
    /// </summary>
    readonly List<(double Due, SoundAction Action, Playing Of)> later = [];
    readonly Stack<Playing> sparePlayings = [];
    readonly Stack<Voice> spareVoices = [];
    readonly Dictionary<ulong, Emitter> points = [];
    readonly float[] block = new float[Mixer.Block * 2];
    readonly SoundDevice? device;
    readonly int mostHeard;
    bool isUnheard;                                     // until somebody asks how loud it is
    readonly HashSet<uint> unknown = [];                // events that were asked for in vain
    uint lastId = 1_000_000;
    double owed;
    (Vector3 Position, Vector3 Right)? ears;
    bool isFull;

    public readonly Mixer Mixer = new();
    public readonly LoadedBanks Banks = new();
    public readonly List<BankRequest> Requests = [];

    public Playback(int mostHeard, bool withDevice, bool isUnheard) {
        this.mostHeard = Math.Clamp(mostHeard, 1, Mixer.MostVoices);
        this.isUnheard = isUnheard && !withDevice;
        Banks.Gather(Mixer);
        if (withDevice) device = SoundDevice.Open(Mixer);
    }

    public bool IsClosed { get; private set; }

    // ---- posting ----

    public uint Post(uint eventId, Emitter? on, Action<uint>? ended, SampleSource? samples = null, Action<uint, SampleFormat>? format = null) {
        if (Banks.Event(eventId, out var bank) is not { } actions) {
            // Add is true only the first time, so an event that is posted every frame warns once.
            if (unknown.Add(eventId)) Log.Warning($"No loaded bank has the sound event {Sound.NameOf(eventId)}");
            return 0;
        }
        var playing = Add(eventId, on, bank, ended, samples, format);
        foreach (var action in actions)
            if (action.Delay > 0) { later.Add((Time.Real + action.Delay, action, playing)); playing.Left++; }
            else Do(action, playing);
        // Nothing is left to wait for, for example when the event only sets a parameter. The
        // callback is called by TellEnds and not here, so the caller has the id before its end is
        // told.
        if (playing.Left == 0) End(playing);
        return playing.Id;
    }

    public uint Play(Samples samples, Emitter? on, SoundSource source) {
        var playing = Add(0, on);
        Start(NewVoice.Begin(playing, source, samples, 0));
        if (playing.Left == 0) End(playing);
        return playing.Id;
    }

    /// <summary>Heard as it is, until the feed ends.</summary>
    public void Play(Feed feed) {
        var playing = Add(0, null);
        Start(NewVoice.Begin(playing, new(), feed, 0));
        if (playing.Left == 0) End(playing);
    }

    Playing Add(
        uint eventId, Emitter? on, SoundBank? bank = null, Action<uint>? ended = null,
        SampleSource? samples = null, Action<uint, SampleFormat>? format = null) {
        var playing = sparePlayings.TryPop(out var spare) ? spare : new();
        playing.Id = ++lastId;
        playing.Event = eventId;
        playing.On = on;
        playing.Bank = bank;
        playing.Ended = ended;
        playing.Samples = samples;
        playing.Format = format;
        playing.By = Calls.AskerOf(ended);
        playing.Left = 0;
        // Ears and place are brought up to date here, because Start aims a voice at once and
        // doesn't wait for the next Follow.
        Listen();
        playing.On?.Follow(begins: true);
        playings.Add(playing);
        return playing;
    }

    /// <summary>
    /// Each read takes a voice out of the spare ones, so read it just once for each voice.
    /// </summary>
    Voice NewVoice => spareVoices.TryPop(out var spare) ? spare : new();

    /// <summary>
    /// Remove is false for a posting that has ended already, so it gets into over, and its callback
    /// is called, only once.
    /// </summary>
    void End(Playing playing) { if (playings.Remove(playing)) over.Add(playing); }

    void Do(SoundAction action, Playing of) {
        switch (action.Verb) {
            // The posting that carries this step keeps its own later steps and isn't ended,
            // because Post or Report is still at work on it. Its voices do stop.
            case SoundVerb.Stop: StopEvent(action.Target, of.On, action.Fade, except: of); break;
            case SoundVerb.Set when action.Value is { } value: Banks.SetParameter(action.Target, value, null); break;
            case SoundVerb.Set: Banks.Choose(action.Target, action.Choice, null); break;
            default:
                var source = Banks.Pick(action.Play!, of.On);
                if (source.Loops && of.On is { HasLeft: true } place) {        // it would never end
                    // The waiting step counts in Left, or the posting would be over before its
                    // loop was ever heard. When the place isn't awaited, the loop is left out for
                    // good.
                    if (place.IsAwaited) { later.Add((double.PositiveInfinity, action, of)); of.Left++; }
                    break;
                }
                if (VoiceOf(source, of, action.Fade) is { } voice) Start(voice);
                break;
        }
    }

    /// <summary>
    /// Null means that this step plays nothing: no samples were posted, the bank lacks the name, or
    /// the stream can't be opened. The event's other steps go on.
    /// </summary>
    Voice? VoiceOf(SoundSource source, Playing of, float fade) {
        if (source.File == null) return of.Samples == null ? null : NewVoice.Begin(of, source, new InputFeed(of.Id, of.Samples, of.Format), fade);
        if (!source.IsStreamed) return of.Bank!.Samples.TryGetValue(source.File, out var samples) ? NewVoice.Begin(of, source, samples, fade) : null;
        string path = of.Bank!.StreamOf(source.File);
        try { return NewVoice.Begin(of, source, new StreamFeed(path, source.Loops, waits: device == null), fade); }
        catch (Exception e) when (e is IOException or InvalidDataException or UnauthorizedAccessException) {
            Log.Warning($"\"{source.File}\" stays silent: {e.Message}");
            return null;
        }
    }

    void Start(Voice voice) {
        if (voices.Count == Mixer.MostVoices) {
            if (!isFull) Log.Warning($"{Mixer.MostVoices} sounds play at once: more are left out");
            isFull = true;
            voice.End();
            return;
        }
        // Report takes this back when the voice is over. A voice that was refused above is never
        // counted, so its posting can end at once.
        voice.Owner.Left++;
        voices.Add(voice);
        Aim(voice);
        if (!isUnheard) voice.Show();
        Mixer.Add(voice);
    }

    // ---- stopping ----

    public void Stop(Playing playing, float fade, bool dropsLater = true) {
        // Voices are only told to stop here. They stay in the list and in Left until Report finds
        // them over, and the posting ends then.
        foreach (var voice in voices) if (voice.Owner == playing) voice.Stop(fade);
        if (dropsLater) DropLater(playing);
        if (playing.Left == 0 && dropsLater) End(playing);
    }

    void DropLater(Playing playing) {
        for (int i = later.Count - 1; i >= 0; i--) if (later[i].Of == playing) { later.RemoveAt(i); playing.Left--; }
    }

    public void Stop(uint id, float fade) {
        for (int i = playings.Count - 1; i >= 0; i--) if (playings[i].Id == id) { Stop(playings[i], fade); return; }
    }

    public void StopEvent(uint eventId, Emitter? on, float fade, Playing? except = null) {
        for (int i = playings.Count - 1; i >= 0; i--)
            if (playings[i] is var p && p.Event == eventId && p.On == on) Stop(p, fade, dropsLater: p != except);
    }

    public void StopOn(Emitter on) { for (int i = playings.Count - 1; i >= 0; i--) if (playings[i].On == on) Stop(playings[i], 0); }

    public void StopAll() { for (int i = playings.Count - 1; i >= 0; i--) Stop(playings[i], 0); }

    // Softly, since it may be the click that has led to the next scene.
    void StopEnded() {
        for (int i = playings.Count - 1; i >= 0; i--) {
            if (playings[i] is not { By.HasEnded: true } playing) continue;
            // Forgotten, so that the next frame doesn't stop it a second time while it fades.
            playing.By = null;
            Stop(playing, LastFade);
        }
    }

    /// <summary>The place is there: what has waited for it begins.</summary>
    public void Arrive(Emitter emitter) {
        for (int i = 0; i < later.Count; i++)
            if (later[i] is { Due: double.PositiveInfinity } one && one.Of.On == emitter) later[i] = one with { Due = 0 };
    }

    /// <summary>The place is gone: what would go on forever ends, the rest is heard from there.</summary>
    public void Leave(Emitter emitter) {
        emitter.HasLeft = true;
        // One-shot sounds keep the last position, as the Follow of each frame no longer asks a
        // place that has left. Posted samples are stopped like loops, because only their source
        // decides when they end.
        foreach (var voice in voices)
            if (voice.Owner.On == emitter && (voice.Source.Loops || voice.Source.File == null && voice.Owner.Samples != null)) voice.Stop(0);
    }

    // ---- banks ----

    public void Load(SoundBank bank) => Banks.Add(bank, Mixer);

    public void Unload(SoundBank bank) {
        for (int i = playings.Count - 1; i >= 0; i--) {
            if (playings[i] is var p && p.Bank != bank) continue;
            foreach (var voice in voices) if (voice.Owner == p && !voice.IsStopping) voice.Stop(0);
            DropLater(p);
            if (p.Left == 0) End(p);
        }
        Banks.Remove(bank, Mixer);
        bank.Bundle.Unload(true);
    }

    // ---- places ----

    public Emitter? Point(ulong id) => points.GetValueOrDefault(id);

    public void SetPoint(ulong id, Vector3 position, Vector3 forward, Vector3 up) {
        // An emitter without an object counts as present from the start, and its Follow does
        // nothing, so it moves only through this method. After RemovePoint the same id gets a new
        // emitter.
        if (!points.TryGetValue(id, out var point)) points.Add(id, point = new(null));
        (point.Position, point.Forward, point.Up) = (position, forward, up);
    }

    public void RemovePoint(ulong id) { if (points.Remove(id, out var point)) Leave(point); }

    // ---- every frame ----

    /// <summary>Does what is due, and reports what is over.</summary>
    public void Report() {
        StopEnded();
        for (int i = 0; i < later.Count; i++) {
            var (due, action, of) = later[i];
            // An object that is destroyed before it was ever enabled will not arrive, so its step
            // is dropped instead of keeping the posting open for ever.
            bool isOver = due == double.PositiveInfinity && of.On is { IsGone: true };
            if (due > Time.Real && !isOver) continue;
            // Taken out before Do, so that a stop inside of it can't count it down a second time.
            // Left includes it until Do is through, which keeps the posting open.
            later.RemoveAt(i--);
            if (!isOver) Do(action, of);
            if (--of.Left == 0) End(of);
        }
        for (int i = voices.Count - 1; i >= 0; i--) {
            if (voices[i] is var voice && !voice.IsOver) continue;
            voices.RemoveAt(i);
            if (--voice.Owner.Left == 0) End(voice.Owner);
            voice.Forget();
            spareVoices.Push(voice);
        }
        TellEnds();
    }

    // What ends inside of a callback is told in the next frame. A callback may also close everything, which tells the rest.
    void TellEnds() {
        for (int left = over.Count; left > 0 && over.Count > 0; left--) {
            var playing = over[0];
            // Removed before the callback, since a Close inside of it goes through this list as
            // well and would tell this one twice.
            over.RemoveAt(0);
            playing.Ended.Tell(playing.Id);
            (playing.On, playing.Bank, playing.Ended, playing.Samples, playing.Format, playing.By) = (null, null, null, null, null, null);
            sparePlayings.Push(playing);
        }
    }

    /// <summary>Brings all sounds to their places.</summary>
    public void Follow() {
        Banks.SetBuses();
        Listen();
        foreach (var playing in playings.Snapshot()) playing.On?.Follow();       // whoever is asked for a place may post and stop
        foreach (var voice in voices) Aim(voice);
        // With 70 voices and a limit of 64, the 6 softest get level 0 but run on. Aim works out
        // every level anew in each frame, so one that grows louder comes back by itself.
        if (voices.Count > mostHeard) {
            byLoudness.Clear();
            byLoudness.AddRange(voices);
            byLoudness.Sort(static (a, b) => b.Loudness.CompareTo(a.Loudness));
            for (int i = mostHeard; i < byLoudness.Count; i++) (byLoudness[i].Level, byLoudness[i].Loudness) = (default, 0);
        }
        if (!isUnheard) foreach (var voice in voices) voice.Show();
    }

    void Listen() => ears = SoundListener.Current?.Ears();

    void Aim(Voice voice) {
        var (source, on) = (voice.Source, voice.Owner.On);
        var bus = Banks.BusOf(source.Bus);
        float volume = source.Volume, pitch = source.Pitch * (bus?.Pitch ?? 1);
        Banks.Apply(source.Curves, on, ref volume, ref pitch);
        float left = volume, right = volume;
        voice.IsPlaced = source.Range > 0 && on != null && ears != null;
        if (voice.IsPlaced) {
            var (here, toRight) = ears!.Value;
            var way = on!.Position - here;
            float distance = way.Length(), near = 1 - distance / source.Range;
            // Falls with the square: at range 40 and distance 20, near is 0.5 and a quarter of the
            // volume is left. From 40 on it is silent.
            volume *= near > 0 ? near * near : 0;
            float side = Math.Clamp(Vector3.Dot(way, toRight) / Math.Max(1, distance), -1, 1);      // no jump when somebody walks through it
            // Equal power: side 0 is an angle of 45 degrees and gives 0.707 to both ears. Side 1
            // is 1.8 * 45 = 81 degrees, so 0.16 left and 0.99 right.
            var (sin, cos) = MathF.SinCos((side * Widest + 1) * MathF.PI / 4);
            (left, right) = (volume * cos, volume * sin);
        }
        if (!float.IsFinite(left + right)) (left, right, volume) = (0, 0, 0);           // its place is none
        (voice.Level, voice.Pitch, voice.Bus, voice.Loudness) = ((left, right), Calc.Finite(pitch, 1), bus, volume);
        for (int i = 0; i < Sound.MostSends; i++) {
            bool sends = i < on?.Sends.Length;
            voice.SendLevels[i] = sends ? Calc.Finite(on!.Sends[i].Level, 0) : 0;
            voice.SendBuses[i] = sends ? Banks.BusOf(on!.Sends[i].Bus) : null;
        }
    }

    /// <summary>Without a device the mixer runs beside the rest of the frame, for as long as that took.</summary>
    public void BeginMix() {
        if (device != null) return;
        if (isUnheard) {
            // No job is needed here. Blocks are whole, so the difference is carried on: if 800
            // frames were owed and a block had 512, two would run and leave -224 for the next
            // frame.
            for (owed += (double)Time.RealDelta * Mixer.Rate; owed > 0.5; owed -= Mixer.Block) Mixer.Pass();
            return;
        }
        EndMix();
        toMix = this;
        mixing = Job.Run(new Mix());
    }

    /// <summary>Whoever looks after the frame finds all of it mixed.</summary>
    public void EndMix() => mixing.Wait();

    struct Mix : IJob {
        public readonly void Run() {
            var (mixer, block) = (toMix!.Mixer, toMix.block);
            for (toMix.owed += (double)Time.RealDelta * Mixer.Rate; toMix.owed > 0.5; toMix.owed -= Mixer.Block) mixer.Mix(block);
        }
    }
    static Playback? toMix;
    JobHandle mixing;

    public SoundFigures Figures {
        get {
            // Asking once changes BeginMix from Pass to Mix for the rest of this playback, and
            // voices are shown from then on.
            isUnheard = false;
            var figures = new SoundFigures { Events = playings.Count };
            foreach (var voice in voices) if (voice.Loudness > 0) figures.Voices++; else figures.SilentVoices++;
            Mixer.Measure(ref figures);
            return figures;
        }
    }

    /// <summary>Ends all at once, and tells everybody who waits for an end.</summary>
    public void Close() {
        IsClosed = true;
        device?.Dispose();
        EndMix();
        toMix = null;
        foreach (var voice in voices) voice.End();
        // Moved whatever Left says, as nothing will count it down any more. TellEnds is repeated
        // below because one call tells only as many as there were when it began.
        over.AddRange(playings);
        playings.Clear();
        voices.Clear();
        later.Clear();
        while (over.Count > 0) TellEnds();
        while (Requests.Count > 0) {
            var request = Requests[0];
            request.Finish();
            Requests.Remove(request);
        }
        while (Banks.All.Count > 0) {
            // Remove has to take the bank out of All, or this loop wouldn't end.
            var bank = Banks.All[^1];
            Banks.Remove(bank, Mixer);
            bank.Bundle.Unload(true);
        }
    }
}
