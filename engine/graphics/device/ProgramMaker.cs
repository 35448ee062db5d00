using System.Collections.Concurrent;
using SDL;
using Silk.NET.OpenGL;
using static SDL.SDL3;

namespace Engine.Graphics;

/// <summary>
/// Makes programs beside the frames: a thread with a connection to the driver of its own, which shares all objects with the main one. Many
/// drivers that say they do this themselves still take long to read the text of a shader. Nobody waits for the queue: what is
/// needed at once the main thread takes out of it.
/// </summary>
internal sealed unsafe class ProgramMaker {
    readonly BlockingCollection<ProgramDraft> wanted = new(new ConcurrentQueue<ProgramDraft>());
    readonly SDL_Window* window;                        // never shown: a connection needs one that no other thread draws into
    readonly SDL_GLContextState* own;
    readonly GL gl;
    readonly Thread thread;
    volatile bool isEnding;

    /// <summary>The driver doesn't take the thread: the main one makes all programs, as it goes.</summary>
    public volatile bool HasFailed;

    ProgramMaker(GL gl, SDL_Window* window, SDL_GLContextState* own) {
        this.gl = gl;
        this.window = window;
        this.own = own;
        thread = new(Work) { IsBackground = true, Name = "Shaders" };
        thread.Start();
    }

    /// <summary>None when the driver has no second connection to give. The main one is in use again afterwards.</summary>
    public static ProgramMaker? Start(GL gl, SDL_Window* shown, SDL_GLContextState* main) {
        var window = SDL_CreateWindow("", 16, 16, SDL_WindowFlags.SDL_WINDOW_OPENGL | SDL_WindowFlags.SDL_WINDOW_HIDDEN);
        if (window == null) return null;
        SDL_GL_SetAttribute(SDL_GLAttr.SDL_GL_SHARE_WITH_CURRENT_CONTEXT, 1);
        var own = SDL_GL_CreateContext(window);
        SDL_GL_SetAttribute(SDL_GLAttr.SDL_GL_SHARE_WITH_CURRENT_CONTEXT, 0);
        SDL_GL_MakeCurrent(shown, main);
        if (own != null) return new(gl, window, own);
        SDL_DestroyWindow(window);
        return null;
    }

    public void Add(ProgramDraft draft) => wanted.Add(draft);

    void Work() {
        if (!SDL_GL_MakeCurrent(window, own)) {
            HasFailed = true;
            Log.Info($"Shaders are made between the frames, not beside them: {SDL_GetError()}");
            return;
        }
        foreach (var draft in wanted.GetConsumingEnumerable()) {
            if (isEnding) break;
            try { draft.MakeBeside(gl); } catch (Exception e) { Log.Exception(e); }
        }
        SDL_GL_MakeCurrent(window, null);
    }

    /// <summary>After the program that is being made.</summary>
    public void Stop() {
        isEnding = true;
        wanted.CompleteAdding();
        thread.Join();
        wanted.Dispose();
        SDL_GL_DestroyContext(own);
        SDL_DestroyWindow(window);
    }
}
