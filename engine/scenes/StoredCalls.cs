namespace Engine.Scenes;

/// <summary>The part of an event that content files keep: calls that are made before those of listeners.</summary>
[Stored]
public abstract partial class StoredCalls {
    /// <summary>In their order.</summary>
    public List<StoredCall> Calls = [];

    /// <summary>Its component is destroyed: lets go of the listeners, which may hold the component in turn.</summary>
    internal abstract void Forget();

    /// <summary>Its component gets another user: takes out the listeners that scripts have added.</summary>
    internal abstract void ForgetScripts();

    private protected void Make(object? value) {
        for (int i = 0; i < Calls.Count; i++) {
            var call = Calls[i];
            if (call.Target.Alive() && !call.Target.Call(call.Method, call.Argument.Length > 0 ? call.Argument : value))
                Log.Warning($"{call.Target} has no method \"{call.Method}\" for an event to call", call.Target);
        }
    }
}

/// <summary>A method of an object, called by its name.</summary>
[Stored]
public partial class StoredCall {
    /// <summary>Whose method it is.</summary>
    public EngineObject? Target;
    /// <summary>The method takes one argument or none. Without an argument here it gets the value of the event.</summary>
    public string Method = "", Argument = "";
}
