using Vexmoor.Base;
using ZkAsset;

namespace Vexmoor.ZkAsset;

public enum RefInfoPriority { Low, Normal, High }

/// <summary>Something loaded that several share, with the number of those who do. Main thread.</summary>
public interface IRefInfo {
    string GetPath();
    LoadType GetLoaderType();
    RefInfoPriority GetPriority();
    LoadGroupTag[]? GetPriorityValue();
    void SetPriority(LoadGroupTag[]? priority);

    /// <summary>It can be handed out.</summary>
    bool Ready();

    /// <summary>It was not disposed.</summary>
    bool IsValid();

    int GetRefn();

    /// <summary>For a record that takes over the users of another.</summary>
    void SetRefn(int n);

    void AddRef();

    /// <summary>True when nobody has it any more.</summary>
    bool DecRef();

    /// <summary>Nobody has it; it goes some time later, unless somebody asks before.</summary>
    bool IsDirtyInfo();

    /// <summary>What a request of this name and kind gets: a copy of a template, a picture of an atlas, or the thing itself.</summary>
    object? GetObject(string name, LoadType lType);

    MMapPtr GetMMapPtr();
    void OnDispose();
}
