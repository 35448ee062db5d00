using Engine;
using Vexmoor.Base;

namespace Client.Audio;

/// <summary>A bank that somebody has asked for, until it is unloaded.</summary>
public sealed partial class BankLoadInfo : IPool, IDisposable, IRenewed {
    public string BankName = "";
    public uint BankID;
    /// <summary>When the last event that held it was over.</summary>
    public float LastUsedTime;
    public float LoadStartTime;
    /// <summary>Since when it is downloaded or loaded; 0 while neither takes time.</summary>
    public float StateStartTime;
    public BankLoadState State;
    public uint LastUsedEventID;
    /// <summary>Events that play from it.</summary>
    public int RefCount { get; private set; }

    /// <summary>They are posted as soon as it is loaded.</summary>
    public readonly List<EventPostInfo> EventInfos = [];
    public readonly List<Action<bool, string>> LoadCallbacks = [];

    /// <summary>Changes when the record is given back: an answer for what it stood for before finds another number.</summary>
    [Kept("it counts the users")] internal int Use { get; private set; }
    /// <summary>Whose voices it has; none for other sounds.</summary>
    internal string? Language;

    public void IncRef() => RefCount++;

    public void DecRef() { if (--RefCount == 0) LastUsedTime = AD_WwiseManager.Now; }

    public partial void Renew();
    public void Revive() { }

    public void Dispose() {
        Use++;
        foreach (var post in EventInfos) HObjectPool<EventPostInfo>.Push(post);
        Renew();
    }
}
