namespace Zk;

/// <summary>
/// A module of the platform as a class. Calls come on the thread of the caller. What takes longer is answered with
/// <see cref="Answer"/>, which reaches whoever has registered for the module or the function on a later turn of the main thread.
/// </summary>
public abstract class SDKModule(string id, string type = "") {
    /// <summary>The name under which it is called.</summary>
    public string Id => id;

    /// <summary>The group to which it belongs; empty for none.</summary>
    public string Type => type;

    /// <summary>Begins something. Unless a module does it, the answer is an error, so that nobody waits for it.</summary>
    public virtual void Call(string function, string parameters) => Answer(function, "", ResultCode.ERROR, $"{id} can't {function} here");

    public virtual bool CallBool(string function, string parameters) => throw Missing(function);
    public virtual int CallInt(string function, string parameters) => throw Missing(function);
    public virtual string? CallString(string function, string parameters) => throw Missing(function);

    /// <summary>Any thread.</summary>
    protected void Answer(string function, string data, long code = ResultCode.SUCCESS, string message = "") =>
        DesktopSDKBridge.Answer(id, function, new(code, message, data));

    SDKMethodNotFoundException Missing(string function) => new($"{id} has no function {function}");
}
