/*
 * Turns key changes into presses, releases and time checks of input actions. Run goes through the
 * changes in order of arrival and keeps the table of key states that the binding tests read. A
 * press looks up its actions in an index by key, which is rebuilt at the next press after actions
 * or bindings change. Releases and time limits go to the actions that asked for them through Hold
 * and Watch.
 */
using System.Runtime.InteropServices;

namespace Engine.Inputs;

/// <summary>Finds the actions that a key starts or ends. Costs nothing while no key changes and no time limit runs.</summary>
static class ActionKeys {
    /// <summary>
    /// The first three are registers; turn is a copy to loop over, so that actions can enter or
    /// leave held and watched meanwhile.
    /// </summary>
    static readonly List<InputAction> enabled = [], held = [], watched = [], turn = [];
    static readonly List<(InputAction Action, Binding Binding)>[] byKey = [.. Enum.GetValues<Key>().Select(static _ => new List<(InputAction, Binding)>())];
    static readonly List<(InputAction Action, Binding Binding)> fitting = [];
    static readonly bool[] keys = new bool[byKey.Length];       // as of the change that is being handled
    static bool isStale;

    public static void Run() {
        for (int i = 0; i < Devices.Changes.Length; i++) {
            var (key, isDown, isCancelled, at) = Devices.Changes[i];
            Devices.Now = at;
            // Needs Now at the time of this change: a limit that ends at 1.2 is handled before a
            // key of 1.3.
            CheckLimits();                              // what ran out before it
            keys[(int)key] = isDown;
            Key side = SideOf(key);
            // With both shifts down, letting go of one leaves Key.Shift down.
            if (side != Key.None) keys[(int)side] = side switch {
                Key.Shift => Either(Key.LeftShift),
                Key.Alt => Either(Key.LeftAlt),
                _ => Either(Key.LeftCtrl)
            };
            if (key < Key.Shift) keys[(int)Key.AnyKey] = isDown || Array.IndexOf(keys, true, 0, (int)Key.Shift) >= 0;
            if (!isDown) { Release(isCancelled); continue; }
            if (isStale) SortByKey();
            Press(key);
            if (side != Key.None) Press(side);
            if (key < Key.Shift) Press(Key.AnyKey);
        }
        // Limits can also end after the last change, or without one.
        Devices.Now = Devices.KnownUntil;
        CheckLimits();
    }

    public static void Add(InputAction action) { enabled.Add(action); isStale = true; }
    public static void Remove(InputAction action) { enabled.Remove(action); watched.Remove(action); isStale = true; }
    public static void Change() => isStale = true;

    /// <summary>It wants to know when keys go up.</summary>
    public static void Hold(InputAction action) { if (!held.Contains(action)) held.Add(action); }
    public static void Drop(InputAction action) => held.Remove(action);

    /// <summary>It has a time limit.</summary>
    public static void Watch(InputAction action) { if (!watched.Contains(action)) watched.Add(action); }

    /// <summary>
    /// A place with Key.None counts as held.
    /// </summary>
    public static bool AreHeld(Binding b) => keys[(int)b.Key] && (b.First == Key.None || keys[(int)b.First]) && (b.Second == Key.None || keys[(int)b.Second]);

    /// <summary>
    /// The loop ends only if each action's Forget takes it out of enabled.
    /// </summary>
    public static void Forget() {
        while (enabled.Count > 0) enabled[^1].Forget();
        foreach (var list in byKey) list.Clear();
        held.Clear();
        watched.Clear();
        Array.Clear(keys);
    }

    // The longest binding wins.
    static void Press(Key key) {
        // With Ctrl held, S fits both "S" (length 0) and "Ctrl+S" (length 1); only the second
        // stays, in whichever order they come. Equal lengths are all pressed.
        int longest = 0;
        fitting.Clear();
        foreach (var one in CollectionsMarshal.AsSpan(byKey[(int)key])) {
            if (one.Binding.Length < longest || !AreHeld(one.Binding)) continue;
            if (one.Binding.Length > longest) fitting.Clear();
            longest = one.Binding.Length;
            fitting.Add(one);
        }
        for (int i = 0; i < fitting.Count; i++) {
            var (action, binding) = fitting[i];
            // Compares references, so a binding read anew from the same text no longer counts.
            if (action.Enabled && Array.IndexOf(action.Parsed, binding) >= 0) action.Press(binding);        // a listener may have changed it
        }
        fitting.Clear();
    }

    static void Release(bool isCancelled) {
        turn.AddRange(held);
        for (int i = 0; i < turn.Count; i++) if (turn[i].IsDown) turn[i].Release(isCancelled);
        turn.Clear();
    }

    static void CheckLimits() {
        if (watched.Count == 0) return;
        turn.AddRange(watched);
        // False ends the watch until Watch is called again.
        for (int i = 0; i < turn.Count; i++) if (!turn[i].CheckLimit()) watched.Remove(turn[i]);
        turn.Clear();
    }

    static void SortByKey() {
        isStale = false;
        foreach (var list in byKey) list.Clear();
        // Only the last key of a binding is indexed: pressing Ctrl while S is down doesn't start
        // "Ctrl+S".
        foreach (var action in enabled) foreach (var binding in action.Parsed) byKey[(int)binding.Key].Add((action, binding));
    }

    static Key SideOf(Key key) => key switch {
        Key.LeftShift or Key.RightShift => Key.Shift, Key.LeftAlt or Key.RightAlt => Key.Alt, Key.LeftCtrl or Key.RightCtrl => Key.Ctrl, _ => Key.None
    };

    /// <summary>
    /// Relies on each right key following its left one in Key.
    /// </summary>
    static bool Either(Key left) => keys[(int)left] || keys[(int)left + 1];
}
