namespace HotSwap;

/// <summary>Loads one picture or atlas, for everybody who asks for it.</summary>
public interface IResOperate {
    void Init(IHotSwapAgent? agentParent, string resName, HotSwap_Res_Enum resEnum);
    void DigestOneCallback(Delegate? callback);
    void Release();
    int RefCount { get; }
    string GetKey();
}

/// <summary>Hears what becomes of them.</summary>
public interface IHotSwapAgent {
    /// <summary>It has brought something.</summary>
    void Refresh(ResOperate? resOperate);
    /// <summary>Nobody uses it any more.</summary>
    void ReleaseOperate(ResOperate? resOperate);
}
