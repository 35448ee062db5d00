namespace Brenk.Common;

/// <summary>A piece of work.</summary>
public abstract class Runnable {
    public abstract void run();
}
