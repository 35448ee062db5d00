namespace Engine.Inputs;

/// <summary>A named thing that the player does, bound to keys by text.</summary>
[Stored]
public sealed partial class InputAction {
    static readonly float[] usualSeconds = [0, 0, 0, 0, 0.2f, 0.3f, 0.5f, 0.4f];

    string[] texts = [];
    Binding[]? bindings = [];                           // read from the texts when they are first needed
    Interaction running;                                // as it was at the press
    double start, limitStart;
    int presses, performedFrame = -1;
    bool isAsleep;                                      // its keys were held when it was switched on

    /// <summary>Not bound to any key.</summary>
    public InputAction() { }

    /// <summary>Bound to a key, or to one with modifiers: "&lt;Keyboard&gt;/ctrl+&lt;Keyboard&gt;/m".</summary>
    public InputAction(string name, string binding = "") {
        Name = name;
        if (binding.Length > 0) Bindings = [binding];
        ContentBindings = Bindings;
    }

    /// <summary>What the game calls it.</summary>
    public string Name = "";
    /// <summary>How the keys have to be pressed.</summary>
    public Interaction Interaction;
    /// <summary>Its time limit; 0: the usual one.</summary>
    public float Seconds;

    /// <summary>The texts of its keys. Assign a new list to change it, at any time.</summary>
    [Stored]
    public string[] Bindings {
        get => texts;
        set {
            MainThread.Check();
            var before = bindings;
            (texts, bindings) = (value ?? [], null);
            if (!Enabled) return;
            LetGo(before);
            ActionKeys.Change();
            FollowHeldKeys();
        }
    }

    /// <summary>Only then it listens. Switching it off cancels what is in progress.</summary>
    public bool Enabled {
        get;
        set {
            MainThread.Check();
            if (field == value) return;
            field = value;
            if (value) {
                ActionKeys.Add(this);
                FollowHeldKeys();
            } else {
                ActionKeys.Remove(this);
                LetGo(bindings);
            }
        }
    }

    /// <summary>Its keys are held.</summary>
    public bool IsDown { get; private set; }

    /// <summary>It has started, and is not over yet.</summary>
    public bool InProgress { get; private set; }

    /// <summary>It was performed in this frame.</summary>
    public bool Triggered => performedFrame == Time.Frame;

    /// <summary>The names of its keys: "Ctrl+M". Several are joined by " | ".</summary>
    public string DisplayText => string.Join(" | ", Parsed.Select(static b => b.ToString()));

    /// <summary>Its keys went down.</summary>
    public event Action<ActionEvent>? Started;
    /// <summary>It was done as its interaction wants.</summary>
    public event Action<ActionEvent>? Performed;
    /// <summary>It ended otherwise.</summary>
    public event Action<ActionEvent>? Cancelled;

    /// <summary>The names of a binding's keys; nothing when one is unknown.</summary>
    public static string DisplayTextOf(string binding) => Binding.Read(binding)?.ToString() ?? "";

    /// <summary>Those of the content file.</summary>
    internal string[] ContentBindings { get; set; } = [];

    internal Binding[] Parsed {
        get {
            if (bindings != null) return bindings;
            var read = new List<Binding>(texts.Length);
            foreach (string text in texts)
                if (Binding.Read(text) is { } binding) read.Add(binding);
                else if (!string.IsNullOrEmpty(text)) Log.Warning($"The action \"{Name}\" is bound to \"{text}\", which names no keys");
            return bindings = [.. read];
        }
    }

    /// <summary>One of its bindings was pressed.</summary>
    internal void Press(Binding binding) {
        if (binding.IsDown) {                           // a combined key, pressed once more
            binding.IsDown = false;
            FollowRelease();
        }
        if (!Enabled) return;
        binding.IsDown = true;
        if (IsDown && !isAsleep) return;
        (IsDown, isAsleep) = (true, false);
        ActionKeys.Hold(this);

        double now = Devices.Now;
        limitStart = now;
        if (InProgress) { presses++; return; }          // the second tap
        (running, start, presses, InProgress) = (Interaction, now, 1, true);
        if (running is Interaction.Tap or Interaction.DoubleTap or Interaction.Hold) ActionKeys.Watch(this);
        Started.Tell(Event);
        if (InProgress && running is (Interaction.None or Interaction.Press or Interaction.PressAndRelease)) Perform();
    }

    /// <summary>A key went up, or the program has lost it: then nothing is done that waits for the player's release.</summary>
    internal void Release(bool isCancelled) {
        foreach (var binding in Parsed) binding.IsDown &= ActionKeys.AreHeld(binding);
        FollowRelease(isCancelled);
    }

    /// <summary>False: no time limit runs any more.</summary>
    internal bool CheckLimit() {
        if (!InProgress) return false;
        double passed = Devices.Now - limitStart;
        if (running == Interaction.Hold) {
            if (passed < Limit) return true;
            Perform();
            return false;
        }
        if (passed <= Limit) return true;
        End(isPerformed: false);
        return false;
    }

    /// <summary>The program ends: nobody is told.</summary>
    internal void Forget() {
        (Started, Performed, Cancelled, performedFrame) = (null, null, null, -1);
        Enabled = false;
    }

    float Limit => Seconds > 0 ? Seconds : usualSeconds[(int)running];
    ActionEvent Event => new(this, running, (float)(Devices.Now - start));

    void FollowRelease(bool isCancelled = false) {
        if (!IsDown || Array.Exists(Parsed, static b => b.IsDown)) return;
        (IsDown, isAsleep) = (false, false);
        ActionKeys.Drop(this);
        if (!InProgress) return;
        if (isCancelled) { End(isPerformed: false, isTakenAway: true); return; }
        switch (running) {
            case Interaction.Release or Interaction.PressAndRelease or Interaction.Tap: End(isPerformed: true); break;
            case Interaction.SlowTap: End(Devices.Now - start >= Limit); break;
            case Interaction.DoubleTap when presses < 2: limitStart = Devices.Now; break;
            case Interaction.DoubleTap: End(isPerformed: true); break;
            default: End(isPerformed: false); break;
        }
    }

    void Perform() {
        performedFrame = Time.Frame;
        Performed.Tell(Event);
    }

    void End(bool isPerformed, bool isTakenAway = false) {
        InProgress = false;
        if (isPerformed) Perform();
        else Cancelled.Tell(Event with { IsTakenAway = isTakenAway });
    }

    // Held keys count at once, but start nothing.
    void FollowHeldKeys() {
        foreach (var binding in Parsed) isAsleep |= binding.IsDown = ActionKeys.AreHeld(binding);
        if (!isAsleep) return;
        IsDown = true;
        ActionKeys.Hold(this);
    }

    void LetGo(Binding[]? held) {
        foreach (var binding in held ?? []) binding.IsDown = false;
        if (IsDown) ActionKeys.Drop(this);
        (IsDown, isAsleep) = (false, false);
        if (InProgress) End(isPerformed: false, isTakenAway: true);
    }
}
