using System.Runtime.CompilerServices;
using System.Runtime.InteropServices;
using Engine.Sounds;

namespace Engine.Videos;

/// <summary>
/// The sound of a film that somebody plays with the decoder's own functions: it goes through the mixer, as that of a <see cref="VideoPlayer"/>.
/// </summary>
public sealed unsafe class FilmSound : IDisposable {
    const string Library = "libvlc";
    const int MostChannels = 8;

    readonly FilmSamples samples = new();
    GCHandle key;
    FilmFeed? feed;

    /// <summary>For the native media player behind this handle, before it plays.</summary>
    public FilmSound(nint player) {
        Decoder.Share(typeof(FilmSound).Assembly);
        key = GCHandle.Alloc(this);
        libvlc_audio_set_callbacks(player, &Play, &Pause, &Resume, &Flush, null, GCHandle.ToIntPtr(key));
        libvlc_audio_set_format_callbacks(player, &Shape, null);
    }

    /// <summary>0 to 1.</summary>
    public float Volume { get; set => field = Math.Clamp(value, 0, 1); } = 1;
    /// <summary>Keeps the volume.</summary>
    public bool IsMuted { get; set; }

    /// <summary>Every frame: the sound begins as soon as there is some.</summary>
    public void Step() {
        if (feed is not { IsOver: false } && samples.Rate > 0 && Sound.Playback is { } sounds) sounds.Play(feed = new(samples));
        if (feed != null) feed.Gain = IsMuted ? 0 : Volume;
    }

    /// <summary>It is silent at once.</summary>
    public void Silence() { if (feed != null) feed.IsOver = true; }

    /// <summary>Only when the native player is gone.</summary>
    public void Dispose() {
        if (key.IsAllocated) key.Free();
    }

    static FilmSound Of(nint key) => (FilmSound)GCHandle.FromIntPtr(key).Target!;

    // ---- the decoder's threads ----

    [UnmanagedCallersOnly(CallConvs = [typeof(CallConvCdecl)])]
    static int Shape(nint* key, byte* format, uint* rate, uint* channels) {
        *channels = Math.Min(*channels, MostChannels);
        Of(*key).samples.Shape((int)*rate, (int)*channels);
        return 0;
    }

    [UnmanagedCallersOnly(CallConvs = [typeof(CallConvCdecl)])]
    static void Play(nint key, short* from, uint count, long due) => Of(key).samples.Write(from, (int)count, (due - libvlc_clock()) / 1e6);

    [UnmanagedCallersOnly(CallConvs = [typeof(CallConvCdecl)])]
    static void Pause(nint key, long at) => Of(key).samples.Pause();

    [UnmanagedCallersOnly(CallConvs = [typeof(CallConvCdecl)])]
    static void Resume(nint key, long at) => Of(key).samples.Resume();

    [UnmanagedCallersOnly(CallConvs = [typeof(CallConvCdecl)])]
    static void Flush(nint key, long at) => Of(key).samples.Clear();

    [DllImport(Library)] static extern void libvlc_audio_set_callbacks(nint player, delegate* unmanaged[Cdecl]<nint, short*, uint, long, void> play, delegate* unmanaged[Cdecl]<nint, long, void> pause, delegate* unmanaged[Cdecl]<nint, long, void> resume, delegate* unmanaged[Cdecl]<nint, long, void> flush, void* drain, nint key);
    [DllImport(Library)] static extern void libvlc_audio_set_format_callbacks(nint player, delegate* unmanaged[Cdecl]<nint*, byte*, uint*, uint*, int> shape, void* end);
    [DllImport(Library)] static extern long libvlc_clock();
}
