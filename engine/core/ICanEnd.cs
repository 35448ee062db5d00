namespace Engine;

/// <summary>The owner of a callback that may end before those who hold the callback. They drop it then, in place of calling it.</summary>
public interface ICanEnd {
    /// <summary>Calls of it do nothing any more.</summary>
    bool HasEnded { get; }

    /// <summary>All that ends together with it. Whoever has to know of the end for long keeps this: a callback may hold much.</summary>
    ICanEnd Whole => this;
}
