namespace Engine;

/// <summary>Finds what references in a content file mean, and takes note of what doesn't fit.</summary>
interface IContentReader {
    /// <summary>The object or asset that a text refers to; none when it is empty or can't be found.</summary>
    EngineObject? Find(ContentNode reference, Type type);

    /// <summary>Something in the file doesn't fit; the rest of it is read all the same.</summary>
    void Warn(string text);
}

/// <summary>Is led through a content file without anything being made.</summary>
abstract class ContentVisitor {
    /// <summary>A text that stands for an object or asset of this class.</summary>
    public abstract void Reference(ContentNode node, Type type);

    /// <summary>True to be told everything that is wrong, also what reading the file finds again, and unknown names.</summary>
    public virtual bool WantsFaults => false;

    /// <summary>Something in the file doesn't fit.</summary>
    public abstract void Fault(ContentException fault);
}
