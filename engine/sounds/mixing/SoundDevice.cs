/*
 * Plays what the mixer makes on the default playback device through SDL. Open starts the audio
 * subsystem and a stream that calls Fill when it wants data; Fill gets back to its device through
 * a handle, then mixes and queues block after block. Dispose takes this down in reverse order.
 */
using System.Runtime.CompilerServices;
using System.Runtime.InteropServices;
using SDL;
using static SDL.SDL3;

namespace Engine.Sounds;

/// <summary>The loudspeakers: the system asks for more whenever it needs it, on a thread of its own.</summary>
sealed unsafe class SoundDevice : IDisposable {
    readonly Mixer mixer;
    readonly float[] block = new float[Mixer.Block * 2];
    /// <summary>
    /// Keeps the object reachable while SDL holds nothing but a number for it.
    /// </summary>
    GCHandle self;
    SDL_AudioStream* stream;

    SoundDevice(Mixer mixer) => this.mixer = mixer;

    /// <summary>None when this machine has no device.</summary>
    public static SoundDevice? Open(Mixer mixer) {
        if (!SDL_InitSubSystem(SDL_InitFlags.SDL_INIT_AUDIO)) return Refuse();
        var device = new SoundDevice(mixer);
        device.self = GCHandle.Alloc(device);
        var format = new SDL_AudioSpec { format = SDL_AUDIO_F32, channels = 2, freq = Mixer.Rate };
        device.stream = SDL_OpenAudioDeviceStream(SDL_AUDIO_DEVICE_DEFAULT_PLAYBACK, &format, &Fill, GCHandle.ToIntPtr(device.self));
        // The stream opens paused, so Fill gets no calls until it is resumed.
        if (device.stream != null && SDL_ResumeAudioStreamDevice(device.stream)) return device;
        // Logged before Dispose, whose SDL calls could replace the error text.
        var refused = Refuse();
        device.Dispose();
        return refused;
    }

    static SoundDevice? Refuse() {
        Log.Info($"There is no sound device ({SDL_GetError()}); sounds run on unheard");
        return null;
    }

    [UnmanagedCallersOnly(CallConvs = [typeof(CallConvCdecl)])]
    static void Fill(nint self, SDL_AudioStream* stream, int wanted, int _) {
        var device = (SoundDevice)GCHandle.FromIntPtr(self).Target!;
        const int bytes = Mixer.Block * 2 * sizeof(float);
        // Whole blocks only: one byte more than a block queues two, and the stream keeps the
        // surplus.
        for (; wanted > 0; wanted -= bytes) {
            try { device.mixer.Mix(device.block); } catch (Exception e) {
                Log.Exception(e);                       // nothing may leave this call
                Array.Clear(device.block);
            }
            fixed (float* samples = device.block) SDL_PutAudioStreamData(stream, (nint)samples, bytes);
        }
    }

    public void Dispose() {
        if (stream != null) SDL_DestroyAudioStream(stream);     // waits for a call that is under way
        stream = null;
        // Freed after the stream is gone, because Fill looks up its device through it.
        self.Free();
        SDL_QuitSubSystem(SDL_InitFlags.SDL_INIT_AUDIO);
    }
}
