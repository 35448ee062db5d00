/*
 * Builds theory rows from hook names and a flag, and Make turns such a row into the delegate in
 * Guest.Mistake: false throws from the named hook, true destroys the guest there.
 */
using GameHost.Tests.Local;

namespace GameHost.Tests.Players;

/// <summary>Each hook of a player's figure, with a mistake in it: it raises an error or ends the figure.</summary>
sealed class Mistakes : TheoryData<string, bool> {
    static readonly string[] hooks = [
        nameof(Guest.OnPostInitProperties), nameof(Guest.OnConstruction), nameof(Guest.OnCreated), nameof(Guest.OnPostCreated), nameof(Guest.OnBecomePlayer),
        nameof(Guest.OnLogin), nameof(Guest.OnLeaveSpace), nameof(Guest.OnDestroy), nameof(Guest.SaveEntity), nameof(Guest.GetSaveIntervalSeconds),
        nameof(Guest.DoTeleport)
    ];

    public Mistakes() {
        foreach (string hook in hooks) {
            Add(hook, false);
            // These three get the throwing row only, so the eleven hooks give nineteen rows.
            if (hook is not (nameof(Guest.OnDestroy) or nameof(Guest.SaveEntity) or nameof(Guest.GetSaveIntervalSeconds))) Add(hook, true);
        }
    }

    public static void Make(string where, bool ends) => Guest.Mistake = (guest, hook) => {
        if (hook != where) return;
        if (!ends) throw new InvalidOperationException($"a mistake in {hook}");
        // Destroying sets off further hooks, so a guest that is already ending isn't destroyed
        // again.
        if (!guest.IsEnding) guest.Destroy(true);
    };
}
