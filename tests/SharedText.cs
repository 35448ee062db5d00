/// <summary>What other threads write under a lock on it, and the test reads meanwhile.</summary>
sealed class SharedText : StringWriter {
    public override string ToString() { lock (this) return base.ToString(); }
}
