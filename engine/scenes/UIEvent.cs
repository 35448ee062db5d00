namespace Engine.Scenes;

/// <summary>An event whose listeners can also stand in content files.</summary>
public partial class UIEvent : StoredCalls {
    Listeners<Action> listeners;

    /// <summary>Listeners are called in the order they were added.</summary>
    public void Add(Action listener) => listeners.Add(listener);

    /// <summary>Takes out one that was added.</summary>
    public void Remove(Action listener) => listeners.Remove(listener);

    /// <summary>Takes out all that were added; the stored calls stay.</summary>
    public void Clear() => listeners.Clear();

    internal override void Forget() => listeners.Forget();
    internal override void ForgetScripts() => listeners.ForgetScripts();

    /// <summary>Calls everybody. Listeners may come and go meanwhile; an error in one does not stop the others.</summary>
    public void Raise() {
        if (Calls.Count > 0) Make(null);
        int count = listeners.Begin();
        for (int i = 0; i < count; i++) listeners.At(i).Tell();
        listeners.End();
    }
}

/// <summary>An event with a value, whose listeners can also stand in content files.</summary>
public partial class UIEvent<T> : StoredCalls {
    Listeners<Action<T>> listeners;

    /// <summary>Nobody would hear it.</summary>
    internal bool IsEmpty => listeners.IsEmpty && Calls.Count == 0;

    /// <summary>Listeners are called in the order they were added.</summary>
    public void Add(Action<T> listener) => listeners.Add(listener);

    /// <summary>Takes out one that was added.</summary>
    public void Remove(Action<T> listener) => listeners.Remove(listener);

    /// <summary>Takes out all that were added; the stored calls stay.</summary>
    public void Clear() => listeners.Clear();

    internal override void Forget() => listeners.Forget();
    internal override void ForgetScripts() => listeners.ForgetScripts();

    /// <summary>Calls everybody. Listeners may come and go meanwhile; an error in one does not stop the others.</summary>
    public void Raise(T value) {
        if (Calls.Count > 0) Make(value);
        int count = listeners.Begin();
        for (int i = 0; i < count; i++) listeners.At(i).Tell(value);
        listeners.End();
    }
}
