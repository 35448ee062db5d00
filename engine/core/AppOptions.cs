namespace Engine;

/// <summary>Where the pictures go.</summary>
public enum AppMode {
    /// <summary>Into a window.</summary>
    Window,
    /// <summary>Drawn as in a window, without a display.</summary>
    OffScreen,
    /// <summary>Nothing is drawn or heard; all else works.</summary>
    Headless
}

/// <summary>What the program tells the engine at the start.</summary>
public sealed record AppOptions {
    /// <summary>The name that people see.</summary>
    public string Product = "Game";
    /// <summary>The name of its folders.</summary>
    public string Identifier = "game";
    /// <summary>Its version.</summary>
    public string Version = "0";
    /// <summary>The icon of its window: an .ico file. On Windows the program file has it.</summary>
    public byte[]? Icon;
    /// <summary>Where the pictures go.</summary>
    public AppMode Mode;
    /// <summary>Pixels of the window.</summary>
    public int Width = 1280;
    /// <summary>Pixels of the window.</summary>
    public int Height = 720;
    /// <summary>What the program says it runs on.</summary>
    public DeviceProfile Device = DeviceProfile.Desktop;
    /// <summary>Without a window: nobody listens to what is mixed. Until somebody asks how loud it is, sounds only go on, and end in their time.</summary>
    public bool IsUnheard;
    /// <summary>Where it keeps its files; none: the user's application data.</summary>
    public string? PersistentFolder;
    /// <summary>What came with it; none: "content" beside the program.</summary>
    public string? ShippedFolder;
}

/// <summary>The engine can't start on this machine; the message says what to do.</summary>
public sealed class StartException(string message) : Exception(message);
