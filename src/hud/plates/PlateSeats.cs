using System.Numerics;

namespace Client.Hud;

/// <summary>When there are more plates than can be shown, the nearest ones have a seat. Seats change hands for good reason only, and a few at a time.</summary>
sealed class PlateSeats {
    /// <summary>So many can be shown.</summary>
    public const int Most = 1024;

    const int Usual = 900, PerFrame = 40, Loyalty = 3;  // rings that somebody else must be nearer

    readonly int[] rings = new int[256];                // how many there are at each distance
    int standing;

    /// <summary>A new one sits down while there is room.</summary>
    public void Welcome(BaseHUDComponent one, int count) {
        if (count <= Most && standing == 0) return;
        one.Seat(false);
        standing++;
    }

    /// <summary>Whoever has come near takes the seat of somebody who is far.</summary>
    public void Update(Dictionary<int, BaseHUDComponent>.ValueCollection all, Vector3 eye) {
        if (standing == 0 && all.Count <= Most) return;
        Array.Clear(rings);
        (standing, int seated) = (0, 0);
        foreach (var one in all) {
            // Each ring is a thirtieth farther than the one before.
            one.Ring = one.ComesFirst ? 0 : (int)Math.Clamp(12 * MathF.Log2(1 + one.DistanceSquared(eye)), 1, rings.Length - 1);
            rings[one.Ring]++;
            if (one.HasSeat) seated++; else standing++;
        }
        int reach = 0;
        for (int nearer = 0; reach < rings.Length && nearer + rings[reach] <= Usual;) nearer += rings[reach++];
        if (standing > 0 && seated > Usual)
            foreach (var one in all) {
                if (!one.HasSeat || one.Ring <= reach + Loyalty) continue;
                one.Seat(false);
                seated--;
                standing++;
            }
        // In an even crowd nobody is that far: the farthest make room for whoever is nearer than all who can be sure of theirs.
        int needed = 0;
        foreach (var one in all) if (!one.HasSeat && one.Ring < reach) needed++;
        needed = Math.Min(needed, PerFrame) - (Most - seated);
        for (int ring = reach + Loyalty; needed > 0 && ring >= reach; ring--)
            foreach (var one in all) {
                if (needed <= 0) break;
                if (!one.HasSeat || one.Ring != ring) continue;
                one.Seat(false);
                seated--;
                standing++;
                needed--;
            }
        int free = Math.Min(Most - seated, PerFrame);
        foreach (var one in all) {
            if (free <= 0 || standing == 0) break;
            if (one.HasSeat || one.Ring >= reach && all.Count > Most) continue;
            one.Seat(true);
            free--;
            standing--;
        }
    }
}
