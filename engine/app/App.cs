using System.Diagnostics;
using System.Runtime.InteropServices;
using Engine.Assets;
using Engine.Scenes;

namespace Engine;

/// <summary>The program: it owns the window, the parts of the engine and the frame loop. There is one engine a process.</summary>
public static class App {
    // Stopped in the opposite order.
    static readonly Func<EnginePart>[] partsInOrder = [
        static () => new ScenePart(),
        static () => new AssetPart(),
        static () => new Net.NetPart(),
        static () => new Graphics.GraphicsPart(),
        static () => new Inputs.InputPart(),
        static () => new UI.UIPart(),
        static () => new UI.TextPart(),
        static () => new Collisions.CollisionPart(),
        static () => new Motion.MotionPart(),
        static () => new Cameras.CameraPart(),
        static () => new Effects.EffectsPart(),
        static () => new Sounds.SoundPart(),
        static () => new Videos.VideoPart(),
    ];

    static readonly List<EnginePart> parts = [];
    static readonly List<PosixSignalRegistration> signals = [];
    static int exitCode;
    static volatile bool quitAsked;                     // a signal may set it
    static long askedAt;                                // when, in milliseconds
    static bool stopAsked, inFrame, ended;

    /// <summary>True between <see cref="Start"/> and the end.</summary>
    public static bool IsStarted { get => AppState.IsStarted; private set => AppState.IsStarted = value; }

    /// <summary>What the program was started with.</summary>
    public static AppOptions Options { get => AppState.Options; private set => AppState.Options = value; }

    /// <summary>Somebody watches: neither a test nor a picture is made.</summary>
    public static bool HasWindow => Options.Mode == AppMode.Window;

    /// <summary>Starts the engine. Everything works after it; no frame has run. Throws <see cref="StartException"/> when this machine can't.</summary>
    public static void Start(AppOptions options) {
        if (IsStarted) throw new InvalidOperationException("The engine is running: call App.Stop first");
        (Options, AppState.Run) = (options, AppState.Run + 1);
        Device = options.Device;
        (exitCode, quitAsked, stopAsked, ended, HasFocus, IsPaused, FrameRate, RunInBackground) = (0, false, false, false, true, false, 0, true);
        MainThread.Claim();
        SystemMemory.JoinAtOnce();
        Time.Reset();
        try {
            Folders.Start(options);
            WholeFile.DropReplaced();
            Settings.Start();
            Screen.TakeSize(options.Width, options.Height);
            if (options.Mode != AppMode.Headless) {
                Screen.Window = SdlWindow.Open(options.Product, options.Width, options.Height, options.Mode == AppMode.OffScreen, Hear);
                if (options is { Mode: AppMode.Window, Icon: { } icon }) SdlWindow.SetIcon(Screen.Window, icon);
                var size = SdlWindow.Size(Screen.Window);
                Screen.TakeSize(size.X, size.Y);
            }
            IsStarted = true;
            foreach (var make in partsInOrder) {
                var part = make();
                parts.Add(part);                        // before it starts, so that a half-started one is stopped too
                part.Start();
            }
        } catch {
            Scene.StopAll();
            End();
            throw;
        }
    }

    const int BrokenOff = 130;                          // the exit code of whatever somebody ends with Ctrl+C
    const int AnswerTime = 2000;                        // milliseconds

    // With the first frame: until then nobody would look, and the system ends the program. So it does when one request has had no answer. Who ends a
    // program and its group sends two at once, which are one.
    static void HearSignals() {
        foreach (var signal in (ReadOnlySpan<PosixSignal>)[PosixSignal.SIGINT, PosixSignal.SIGTERM])
            signals.Add(PosixSignalRegistration.Create(signal, static asked => {
                asked.Cancel = !quitAsked || Environment.TickCount64 - askedAt < AnswerTime;
                Quit(asked.Signal == PosixSignal.SIGINT && !HasWindow ? BrokenOff : 0);             // a test that wasn't over hasn't passed
            }));
    }

    /// <summary>Runs frames until the program quits; gives the exit code.</summary>
    public static int Run() {
        Time.SetExact(false);
        if (OperatingSystem.IsWindows()) _ = timeBeginPeriod(1);            // else sleeping takes up to 16 ms
        long due = Stopwatch.GetTimestamp();
        while (!ended) {
            if (!RunInBackground && !HasFocus && !quitAsked) { TakeEvents(); Thread.Sleep(50); continue; }
            Frame(null);
            int most = IsPaused && FrameRate is 0 or > 30 ? 30 : FrameRate;      // minimised, no display holds the frames back
            if (most > 0) due = WaitFor(due + Stopwatch.Frequency / most);
        }
        if (OperatingSystem.IsWindows()) _ = timeEndPeriod(1);
        return exitCode;
    }

    [DllImport("winmm")] static extern uint timeBeginPeriod(uint milliseconds);
    [DllImport("winmm")] static extern uint timeEndPeriod(uint milliseconds);

    /// <summary>Ends everything, without asking anybody; inside of a frame, once that is over. <see cref="Start"/> may follow.</summary>
    public static void Stop() {
        if (inFrame) stopAsked = true;
        else if (IsStarted && !ended) Shut();
    }

    /// <summary>For tests: runs exact frames on a clock that moves with them.</summary>
    public static void RunFrames(int count, float delta = 1 / 60f) {
        Time.SetExact(true);
        for (int i = 0; i < count && !ended; i++) Frame(delta);
    }

    /// <summary>
    /// For tests: runs ordinary frames until something has happened; false when the time is up, which is long, since others may keep the machine
    /// busy. Nor is anything asked of an engine that has ended.
    /// </summary>
    public static bool RunUntil(Func<bool> done, float timeoutSeconds = 180) {
        Time.SetExact(false);
        var watch = Stopwatch.StartNew();
        while (ended || !done()) {
            if (ended || watch.Elapsed.TotalSeconds > timeoutSeconds) return false;
            Frame(null);
            Thread.Sleep(1);
        }
        return true;
    }

    /// <summary>Ends the program with this frame, unless somebody refuses.</summary>
    public static void Quit(int exitCode = 0) {
        App.exitCode = exitCode;
        if (!quitAsked) askedAt = Environment.TickCount64;
        quitAsked = true;
    }

    /// <summary>Shows an address in the system's browser. False, with a line in the log, when none could be started.</summary>
    public static bool OpenAddress(string url) {
        if (!Uri.TryCreate(url, UriKind.Absolute, out var address) || address.Scheme is not ("http" or "https" or "mailto")) {
            Log.Warning($"Not an address for a browser: {url}");
            return false;
        }
        try {
            Process.Start(OperatingSystem.IsLinux() ? new ProcessStartInfo("xdg-open", [address.AbsoluteUri])
                : new ProcessStartInfo(address.AbsoluteUri) { UseShellExecute = true })?.Dispose();
            return true;
        } catch (Exception e) {                          // which may repeat the address, and what follows the path may be secret
            Log.Warning($"No browser opens {address.GetLeftPart(UriPartial.Path)}: {e.Message.Replace(address.AbsoluteUri, "it")}");
            return false;
        }
    }

    /// <summary>Somebody wants to quit: answer false to refuse.</summary>
    public static event Func<bool>? QuitRequested;

    /// <summary>The program ends; everything still works.</summary>
    public static event Action? Quitting { add => AppState.Quitting += value; remove => AppState.Quitting -= value; }

    /// <summary>The system is short of memory.</summary>
    public static event Action? MemoryLow;

    /// <summary>The window got or lost the focus.</summary>
    public static event Action<bool>? FocusChanged { add => AppState.FocusChanged += value; remove => AppState.FocusChanged -= value; }

    /// <summary>The program was put away, or is back.</summary>
    public static event Action<bool>? PauseChanged;

    /// <summary>Called by the window and by tests.</summary>
    public static void ReportFocus(bool focused) {
        if (HasFocus == focused) return;
        HasFocus = focused;
        Component.Focuses.Run();
        AppState.FocusChanged.Tell(focused);
    }

    /// <summary>Called by the window and by tests.</summary>
    public static void ReportPause(bool paused) {
        if (IsPaused == paused) return;
        IsPaused = paused;
        Component.Pauses.Run();
        PauseChanged.Tell(paused);
    }

    /// <summary>Called by the system and by tests.</summary>
    public static void ReportMemoryLow() => MemoryLow.Tell();

    /// <summary>The window takes what is typed.</summary>
    public static bool HasFocus { get => AppState.HasFocus; private set => AppState.HasFocus = value; }

    internal static bool IsPaused { get => AppState.IsPaused; private set => AppState.IsPaused = value; }

    /// <summary>False: no frames without focus.</summary>
    public static bool RunInBackground { get; set; } = true;

    /// <summary>The frame cap: the highest frame rate, in frames a second; 0 for no limit.</summary>
    public static int FrameRate { get; set; }

    /// <summary>What the program says it runs on.</summary>
    public static DeviceProfile Device { get => AppState.Device; set => AppState.Device = value; }

    /// <summary>How the machine is connected, asked anew at every call.</summary>
    public static NetworkKind Network => Device.Network ?? Machine.Network();

    /// <summary>The battery of the machine, asked anew at every call.</summary>
    public static Battery Battery => Device.Battery ?? Machine.Battery();

    static void Frame(float? exactDelta) {
        bool isInner = inFrame;
        inFrame = true;
        if (signals.Count == 0) HearSignals();
        Time.BeginFrame(exactDelta);
        int frame = Time.Frame;
        TakeEvents();
        if (Time.Frame != frame) Time.BeginFrame(exactDelta);           // the window was dragged, and others ran meanwhile
        FrameLoop.RunFrame();
        inFrame = isInner;
        if (isInner) return;
        bool quits = quitAsked;
        quitAsked = false;                              // a handler may ask anew
        if (stopAsked || quits && MayQuit()) Shut();
    }

    static void TakeEvents() {
        if (Screen.Window == 0) return;
        takesEvents = true;
        try { SdlWindow.TakeEvents(Screen.Window); } finally { takesEvents = false; }
    }
    static bool takesEvents;

    static void Hear(WindowNews news) {
        switch (news) {
            case WindowNews.CloseAsked: Quit(); break;
            case WindowNews.FocusGained or WindowNews.FocusLost: ReportFocus(news == WindowNews.FocusGained); break;
            case WindowNews.PutAway or WindowNews.Back: ReportPause(news == WindowNews.PutAway); break;
            case WindowNews.MemoryLow: ReportMemoryLow(); break;
            case WindowNews.Dragged: FrameWhileDragged(); break;
        }
    }

    // A frame inside of the call that takes events, for the one that waits for it.
    static void FrameWhileDragged() {
        if (!takesEvents || !MainThread.IsCurrent || ended) return;
        takesEvents = false;
        Time.BeginFrame(null);
        FrameLoop.RunFrame();
        takesEvents = true;
    }

    static bool MayQuit() {
        bool may = true;
        foreach (var handler in Delegate.EnumerateInvocationList(QuitRequested)) may &= handler.Ask(true);
        return may;
    }

    static void Shut() {
        ended = true;
        AppState.Quitting.Tell();
        Component.Quits.Run();
        Asset.ForgetChanges();
        Scene.StopAll();
        Life.EndDue();                                  // what went with the scenes
        End();
    }

    static void End() {
        Operation.Forget();                             // what was loaded goes while everything that holds it still stands
        Calls.Safely(Bundle.CloseAll);
        Calls.Safely(Asset.ReleaseUnused);
        for (int i = parts.Count - 1; i >= 0; i--) Calls.Safely(parts[i].Stop);
        parts.Clear();
        foreach (var signal in signals) signal.Dispose();
        signals.Clear();
        Calls.Safely(Settings.Save);
        if (Screen.Window != 0) SdlWindow.Close(Screen.Window);
        Screen.Reset();
        Log.Flush();
        MainThread.Release();
        (QuitRequested, AppState.Quitting, MemoryLow, AppState.FocusChanged, PauseChanged) = (null, null, null, null, null);
        IsStarted = false;
    }

    // Sleeps for most of the time, and watches the clock for the rest.
    static long WaitFor(long due) {
        long now = Stopwatch.GetTimestamp();
        if (now > due + Stopwatch.Frequency / 10) return now;           // far behind: don't hurry to catch up
        while ((now = Stopwatch.GetTimestamp()) < due)
            if (due - now > Stopwatch.Frequency / 500) Thread.Sleep(1); else Thread.SpinWait(20);
        return due;
    }
}
