namespace Engine.Sounds;

/// <summary>All loaded banks, what they define together, and the present values of it.</summary>
sealed class LoadedBanks {
    readonly List<SoundBank> all = [];
    readonly List<string> folders = [];
    readonly Dictionary<uint, float> parameters = [], setParameters = [];
    readonly Dictionary<uint, uint> chosen = [];
    readonly Dictionary<uint, uint[]> groups = [];
    readonly Dictionary<uint, (Bus Bus, BusPlan Plan)> buses = [];
    Bus[] inOrder = [];

    public string Language = "";

    public IReadOnlyList<SoundBank> All => all;

    public void AddFolder(string folder) {
        folders.Remove(folder);
        folders.Insert(0, folder);
    }

    /// <summary>The newest file of a bank, or of its part for the language; and where what it streams may lie, the newest first: either can be newer.</summary>
    public (string Path, string[] Places)? Locate(string file) {
        foreach (string folder in folders)
            foreach (string language in (string[])[Language, ""])
                if (Path.Combine(folder, language, file) is var path && File.Exists(path))
                    return (path, [.. folders.Select(other => Path.Combine(other, language))]);
        return null;
    }

    public SoundBank? Find(uint id) => all.Find(b => b.Id == id);

    /// <summary>The event of the bank that was loaded first.</summary>
    public SoundAction[]? Event(uint id, out SoundBank? from) {
        foreach (var bank in all) if (bank.Text.Events.TryGetValue(id, out var actions)) { from = bank; return actions; }
        from = null;
        return null;
    }

    // ---- what they define; the bank that was loaded first counts ----

    public void Add(SoundBank bank, Mixer mixer) { all.Add(bank); Gather(mixer); }

    public void Remove(SoundBank bank, Mixer mixer) { all.Remove(bank); Gather(mixer); }

    /// <summary>Puts the buses of all banks together anew. Those that stay keep their echoes.</summary>
    public void Gather(Mixer mixer) {
        parameters.Clear();
        groups.Clear();
        var before = new Dictionary<uint, (Bus Bus, BusPlan Plan)>(buses);
        buses.Clear();
        foreach (var text in all.Select(static b => b.Text)) {
            foreach (var (id, value) in text.Parameters) parameters.TryAdd(id, value);
            foreach (var (id, choices) in text.Groups) groups.TryAdd(id, choices);
            foreach (var (id, plan) in text.Buses) if (!buses.ContainsKey(id)) buses.Add(id, (before.TryGetValue(id, out var old) ? old.Bus : new(id), plan));
        }
        if (!buses.ContainsKey(Sound.Master))
            buses.Add(Sound.Master, (before.TryGetValue(Sound.Master, out var old) ? old.Bus : new(Sound.Master), new(0, 0, [])));
        var order = new List<Bus>();
        Place(Sound.Master, order, []);                 // wherever it stands, it is the one that is heard
        foreach (uint id in buses.Keys) Place(id, order, []);
        order.Reverse();                                // each after all that lead into it
        foreach (var (bus, plan) in buses.Values) {
            bus.Into = buses.TryGetValue(plan.Into, out var next) && order.IndexOf(next.Bus) > order.IndexOf(bus) ? next.Bus : null;
            if ((bus.Reverb?.Seconds ?? 0) != plan.Reverb) bus.Reverb = plan.Reverb > 0 ? new(plan.Reverb) : null;
        }
        inOrder = [.. order];
        SetBuses();
        mixer.Buses = inOrder;
    }

    // Master first, then whatever leads into it. A ring of buses leads nowhere: it is silent.
    void Place(uint id, List<Bus> order, HashSet<uint> below) {
        var (bus, plan) = buses[id];
        if (order.Contains(bus) || !below.Add(id)) return;
        if (buses.ContainsKey(plan.Into)) Place(plan.Into, order, below);
        if (!order.Contains(bus)) order.Add(bus);
    }

    /// <summary>None when no bank has it: silent.</summary>
    public Bus? BusOf(uint id) => buses.TryGetValue(id, out var found) ? found.Bus : null;

    /// <summary>Brings buses to what the parameters want of them.</summary>
    public void SetBuses() {
        for (int i = inOrder.Length - 1; i >= 0; i--) {
            var bus = inOrder[i];
            float volume = 1, pitch = 1;
            Apply(buses[bus.Id].Plan.Curves, null, ref volume, ref pitch);
            (bus.Volume, bus.Pitch) = (volume, pitch * (bus.Into?.Pitch ?? 1));
        }
    }

    public void Apply(SoundCurve[] curves, Emitter? on, ref float volume, ref float pitch) {
        foreach (var curve in curves) {
            if (!GetParameter(curve.By, on, out float value)) continue;
            if (curve.Volume != null) volume *= Math.Max(0, curve.Volume.At(value));
            if (curve.Pitch != null) pitch *= Math.Clamp(curve.Pitch.At(value), 0.01f, 16);
        }
    }

    // ---- values; what was set counts as soon as a bank defines it ----

    public void SetParameter(uint id, float value, Emitter? on) { if (float.IsFinite(value)) (on?.Parameters ?? setParameters)[id] = value; }

    public bool GetParameter(uint id, Emitter? on, out float value) {
        if (!parameters.TryGetValue(id, out value)) return false;
        if (on != null && on.Parameters.TryGetValue(id, out float own) || setParameters.TryGetValue(id, out own)) value = own;
        return true;
    }

    /// <summary>All common values are as the banks have them.</summary>
    public void ForgetValues() {
        setParameters.Clear();
        chosen.Clear();
    }

    public bool Choose(uint group, uint choice, Emitter? on) {
        bool isKnown = groups.TryGetValue(group, out var choices);
        if (isKnown && !choices!.Contains(choice)) return false;
        (on?.Choices ?? chosen)[group] = choice;
        return isKnown;
    }

    /// <summary>The source that a sound starts with.</summary>
    public SoundSource Pick(SoundPick pick, Emitter? on) {
        while (pick.Source == null) {
            int at = 0;
            if (pick.By == 0) at = pick.Any();
            else if (on != null && on.Choices.TryGetValue(pick.By, out uint choice) || chosen.TryGetValue(pick.By, out choice))
                at = Math.Max(0, Array.IndexOf(pick.Choices, choice));
            pick = pick.Items[at];
        }
        return pick.Source;
    }
}
