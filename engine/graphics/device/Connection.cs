using SDL;
using static SDL.SDL3;

namespace Engine.Graphics;

/// <summary>
/// A thread that the driver knows. When its connection shares, it has all objects of the main one, but for vertex arrays and framebuffers; no two threads
/// may use the same one at a time.
/// </summary>
internal sealed unsafe class Connection {
    readonly SDL_Window* window;                        // never shown: a connection needs one that no other thread draws into
    readonly SDL_GLContextState* own;
    Thread? thread;
    string? task;                                       // the thread as Linux lists it

    Connection(SDL_Window* window, SDL_GLContextState* own) { this.window = window; this.own = own; }

    /// <summary>None when the driver has no further one to give. The main one is in use again afterwards.</summary>
    public static Connection? Open(SDL_Window* shown, SDL_GLContextState* main, bool shares) {
        GlContext.Current?.Fences.Hold();               // the driver ends its picture when it is asked for another connection
        var window = SDL_CreateWindow("", 16, 16, SDL_WindowFlags.SDL_WINDOW_OPENGL | SDL_WindowFlags.SDL_WINDOW_HIDDEN);
        if (window == null) return null;
        SDL_GL_SetAttribute(SDL_GLAttr.SDL_GL_SHARE_WITH_CURRENT_CONTEXT, shares ? 1 : 0);
        var own = SDL_GL_CreateContext(window);
        SDL_GL_SetAttribute(SDL_GLAttr.SDL_GL_SHARE_WITH_CURRENT_CONTEXT, 0);
        SDL_GL_MakeCurrent(shown, main);
        if (own != null) return new(window, own);
        SDL_DestroyWindow(window);
        return null;
    }

    public void Run(string name, Action<Connection> work) {
        thread = new(() => {
            if (OperatingSystem.IsLinux()) task = File.ResolveLinkTarget("/proc/thread-self", false)?.FullName;
            work(this);
        }) { IsBackground = true, Name = name };
        thread.Start();
    }

    /// <summary>On its thread, before anything else. False when the driver refuses it there.</summary>
    public bool Use() => SDL_GL_MakeCurrent(window, own);
    public void Leave() => SDL_GL_MakeCurrent(window, null);

    /// <summary>After its thread has ended, which this waits for: to the very end, where it runs code of the driver, which may leave the memory next.</summary>
    public void Close() {
        thread?.Join();
        while (task != null && Directory.Exists(task)) Thread.Yield();
        SDL_GL_DestroyContext(own);
        SDL_DestroyWindow(window);
    }
}
