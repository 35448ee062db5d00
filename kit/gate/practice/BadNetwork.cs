namespace Gate;

/// <summary>What happens to data on its way, in both directions.</summary>
sealed class BadNetwork {
    readonly Random random = new(1);

    /// <summary>Share of the datagrams that never arrive.</summary>
    public double Loss { get; set; }

    /// <summary>Share of the datagrams that arrive later than others sent after them.</summary>
    public double Reorder { get; set; }

    /// <summary>Share of the gate's frames that follow a broken one.</summary>
    public double Bad { get; set; }

    /// <summary>One way.</summary>
    public TimeSpan Delay { get; set; }

    /// <summary>Sends a datagram on its way.</summary>
    public void Pass(Loop loop, Action arrives) {
        if (Happens(Loss)) return;
        TimeSpan late = Happens(Reorder) ? Delay / 2 + TimeSpan.FromMilliseconds(30) : TimeSpan.Zero;
        loop.Post(Delay + late, arrives);
    }

    /// <summary>Sends a piece of a stream on its way; nothing overtakes there.</summary>
    public void Pass(Loop loop, ref long last, Action arrives) {
        last = Math.Max(last, Loop.In(Delay));
        loop.PostAt(last, arrives);
    }

    public void Clear() {
        Loss = Reorder = Bad = 0;
        Delay = TimeSpan.Zero;
    }

    public override string ToString() =>
        FormattableString.Invariant($"loss {Loss:P0}, reorder {Reorder:P0}, bad {Bad:P0}, delay {Delay.TotalMilliseconds:0}ms").Replace(" %", "%");

    public bool Happens(double share) => share > 0 && random.NextDouble() < share;
}
