namespace Client.Scripts;

/// <summary>
/// Numbers that scripts and program share in one memory, counted from 1. This base has none of it: it reads zeros and
/// forgets what is written. The script host derives from it.
/// </summary>
public class NW_ArrayMemoryShareAccess {
    public override string ToString() => "LuaArrAccess Unknown Type";

    public virtual void OnPin(nint address) { }

    public virtual void OnGC() { }

    public virtual void AutoDetectArch() { }

    public virtual bool IsValid() => false;

    public virtual uint GetArrayCapacity() => 0;

    public virtual int GetInt(int index) => 0;

    public virtual void SetInt(int index, int value) { }

    public virtual double GetDouble(int index) => 0;

    public virtual void SetDouble(int index, double value) { }

    public virtual long GetLightUserData(int index) => 0;

    public virtual void SetLightUserData(int index, long value) { }

    public virtual void SetLong(int index, long value) { }

    public virtual long GetLong(int index) => 0;
}
