using Client;
using Client.Base;
using Client.Content;
using Client.Game;
using Client.Net;
using Client.Scripts;
using Client.Showcase;
using Engine;
using Engine.Assets;
using Engine.Graphics;
using Engine.Maths;
using Engine.Scenes;
using Kit;
using Vexmoor;

const string firstScene = "start";
const int longestPause = 5;                             // seconds with nothing to load, before the game can be seen
const int mostMinutes = 5;                              // a busy machine without a graphics card needs more than one

var figures = new Figures();
PlayOptions wanted;
try {
    wanted = PlayOptions.Read(args);
} catch (FormatException e) {
    Told.Say($"{e.Message}\n\n{PlayOptions.OwnHelp}");
    return 2;
}
if (wanted.ShowHelp) {
    Told.Say(PlayOptions.OwnHelp, isFault: false);
    return 0;
}

// Beside the start of the graphics driver: loads the client and notes its classes, since scenes name them.
var classes = Task.Run(static () => StoredType.Find(nameof(LA_LuaComponent)));
_ = Task.Run(static () => Json.Read<RecoveryBootstrapDescriptor>("{}"));       // what reads such files takes longest the first time

// Whatever nobody plays begins like the first start on a new machine, and leaves the player's settings alone.
using var fresh = !wanted.Keeps && (wanted.Headless || wanted.Picture != null || wanted.Tour != null) ? new FreshFolder() : null;
// What "./play" keeps as it is, whatever is built meanwhile.
string? kept = AppContext.GetData("ContentSource") is string ? Environment.GetEnvironmentVariable("CONTENT_FOLDER") : null;
try {
    App.Start(new AppOptions {
        Product = Product.Name, Identifier = Product.Identifier, Version = Product.Version, Icon = ReadIcon(),
        Mode = wanted.Headless ? AppMode.Headless : wanted.Picture != null || wanted.Tour != null ? AppMode.OffScreen : AppMode.Window,
        Width = wanted.Width, Height = wanted.Height, PersistentFolder = fresh?.Path, ShippedFolder = kept, IsUnheard = fresh != null,
        Device = wanted.IsPhone ? DeviceProfile.Phone : DeviceProfile.Desktop
    });
} catch (StartException e) {
    Told.Say(e.Message);
    return 1;
}

if (fresh != null) Settings.SetInt("quality", 3);       // the same on every machine
else Shader.SourceFolder = AppContext.GetData("ContentSource") as string;      // only where the program was built: a shader that is saved shows at once

int errors = 0;
Log.Written += (_, _, kind) => { if (kind is not (LogKind.Info or LogKind.Warning)) errors++; };

// The console belongs to whoever makes a scene: mistakes, and what scripts print. All else is in the log file.
Log.PrintsInfo = false;
GS_Debug.InitLogging(true, true, CommonConst.LogDir);
AppDomain.CurrentDomain.ProcessExit += static (_, _) => GS_Debug.UnregisterLogMessageReceive();
TaskScheduler.UnobservedTaskException += static (_, e) => Log.Warning($"Nobody waited for this: {e.Exception}");
if (fresh == null && GS_Debug.m_kFilePath is { } log) Log.Tell($"The log is {Path.GetFullPath(log)}");

if (wanted.Scene == null) ContentVerifier.StartAhead(RecoveryContentRoot.Find());
SceneLayers.Register();
Areas.Join();
(WorldServer.Address, WorldServer.Player) = (wanted.Join, wanted.Name);
Kestrix.Common.Utils.GatePublicKey = PracticeOrigins.GateKey;       // also for scripts that find a server by themselves
if (WorldServer.Address is { } town) PracticeOrigins.Use(PracticeOrigins.Beside(town), PracticeOrigins.GateKey);
ScriptTypes.Add(Client.Showcase.Exports.Types);
ResolutionManager.UsesSavedWindow = !wanted.HasSize;
Launcher.AsksNobody = wanted.Headless;
classes.Wait();
ContentBundles.Open();

if (wanted.HasShowcases || ToolAccess.IsOn) ShowcaseList.Start(firstScene);
string name = wanted.Scene ?? firstScene;
Asset.BuiltIn<ShaderVariants>("Shader/Start")?.Expect();         // else the first picture would make them
var load = Scene.Load(name);
if (load == null && wanted.Scene != null) {             // the log says so
    App.Stop();
    return 1;
}
if (AppContext.GetData("ContentSource") is string && !wanted.Figures) SceneHints.Start();          // for makers, and not while something is measured
if (wanted.Scene != null && !wanted.Headless) load!.Completed += () => SceneHints.ExpectCamera(name);
if (load == null) {                                     // the player is told what is wrong with the content
    var start = new SceneObject("Start");
    (start.Add<Camera>().Clear, start.Get<Camera>()!.Background) = (CameraClear.Colour, Colour.Parse("#1C2333"));
    start.Add<Tq5Startup>();
}

// Exact frames for pictures and headless runs: the same on every machine, however slow.
if (wanted.Picture != null || wanted.Tour != null || wanted.Headless && wanted.Frames > 0) {
    load?.Finish();
    if (!wanted.Headless) Gpu.SaveWork = wanted.IsQuick;
    if (wanted.Scene == null && !App.RunUntil(() => errors > 0 || GameMain.Instance is { IsShown: true } || IsStuck(), mostMinutes * 60) && App.IsStarted)
        Log.Error($"The game did not start within {mostMinutes} minutes");
    if (wanted.Scene != null) App.RunUntil(() => errors > 0 || Scene.FindAll<GameScripts>().All(static one => one.HaveBegun), mostMinutes * 60);
    GameIsShown();
    if (wanted.Tour != null) {
        try { new Tour(wanted.Tour).Play(); }
        catch (Exception) when (!App.IsStarted) {       // whatever it looked for is gone
            Console.Error.WriteLine("The tour ended early, when it was told to");
            return 1;
        }
    } else if (wanted.Headless) {
        for (int due = Time.Frame + wanted.Frames; Time.Frame < due && errors == 0 && App.IsStarted;) App.RunFrames(1);
        if (!App.IsStarted) return errors == 0 ? App.Run() : 1;          // it has ended itself, and says how it went
    } else {
        int frames = wanted.Frames > 0 ? wanted.Frames : 300, due = Time.Frame + frames;
        int whole = wanted.IsQuick ? Math.Min(frames, 20) : frames;
        App.RunFrames(frames - whole);
        Gpu.SaveWork = false;
        App.RunFrames(whole);
        if (Time.Frame < due) {
            Console.Error.WriteLine($"Ended {due - Time.Frame} frames early, when it was told to; there is no picture");
            return 1;
        }
    }
    if (wanted.Figures) figures.Print(wanted.Times);
    if (wanted.Picture != null) PictureFile.Save(wanted.Picture);
    App.Stop();
    return errors == 0 ? 0 : 1;
}

// Starting takes its time, so the frames count from where the game can be seen.
bool isTest = wanted.Frames > 0 || wanted.Headless && wanted.Scene != null;
int last = 0;
FrameLoop.Add(FrameStage.EndOfFrame, () => {
    if (last == 0 && (wanted.Scene != null || GameMain.Instance is { IsShown: true })) {
        last = Time.Frame + wanted.Frames;
        GameIsShown();
    }
    if (wanted.Frames > 0 && last > 0 && Time.Frame >= last || isTest && (errors > 0 || last == 0 && IsStuck())) App.Quit();
});
if (wanted.Figures) App.Quitting += () => figures.Print(wanted.Times);
int code = App.Run();
return errors > 0 && isTest ? 1 : code;

static byte[] ReadIcon() {
    using var stored = typeof(PlayOptions).Assembly.GetManifestResourceStream("icon")!;
    byte[] icon = new byte[stored.Length];
    stored.ReadExactly(icon);
    return icon;
}

// Scripts may have pictures of their own before the game, for a while.
bool IsStuck() {
    if (!(GameMain.Instance?.IdleSeconds > Math.Max(longestPause, wanted.Frames / 60.0))) return false;
    Log.Error(GameMain.SplashStays);
    return true;
}

void GameIsShown() {
    figures.GameStarted();
    if (wanted.Scene == null) {                         // what only the loads needed goes while nobody moves yet
        Gpu.ReleaseCompiler();
        SpareMemory.GiveBack(Gpu.IsSoftware ? 1 << 20 : 1 << 19);           // the software driver takes many a little smaller for each picture
    }
    if (wanted.Figures) figures.NoteMemory();
    if (wanted.Scene == null && !wanted.Headless) KnownCode.Follow();
    if (!wanted.Figures) return;
    if (wanted.Scene != null || wanted.Frames == 0) figures.CountFrames();
    else _ = new FirstStep(() => {
        figures.StepMade();
        figures.CountFrames();
    });
}
