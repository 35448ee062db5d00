namespace Engine;

/// <summary>Graphics, physics, sound and so on: one class each, started and stopped by <see cref="App"/>.</summary>
internal abstract class EnginePart {
    /// <summary>Adds steps to stages, registers readers, opens devices.</summary>
    public abstract void Start();

    /// <summary>Gives everything back; static state is as before the start.</summary>
    public abstract void Stop();
}
