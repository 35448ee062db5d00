namespace Engine;

/// <summary>Has functions of our own that pass something on to a callback of somebody else.</summary>
public interface IPassesOn {
    /// <summary>Who hears of it in the end.</summary>
    Delegate? Callback { get; }
}
