using Kestrix.Common.Entity;
using Kestrix.Property.Common;

namespace Kestrix.Common;

/// <summary>Measures nothing; a host overrides what it wants to know.</summary>
public class BaseFrameworkProfiler : IFrameworkProfiler, IPropertyProfiler {
    public virtual void BeforeServerPutProperties(BaseEntity entity, int length) { }
    public virtual void AfterServerPutProperties(BaseEntity entity, int length) { }
    public virtual void BeforeClientPutProperties(ClientEntity entity, int length) { }
    public virtual void AfterClientPutProperties(ClientEntity entity, int length) { }
    public virtual void BeforeServerGetProperties(BaseEntity entity) { }
    public virtual void AfterServerGetProperties(BaseEntity entity, int length) { }
    public virtual void BeforeServerGetOtherProperties(BaseEntity entity) { }
    public virtual void AfterServerGetOtherProperties(BaseEntity entity, int length) { }
    public virtual void BeforeServerGetMigrateProperties(BaseEntity entity) { }
    public virtual void AfterServerGetMigrateProperties(BaseEntity entity, int length) { }
    public virtual void BeforeCallRpc(string methodName) { }
    public virtual void AfterCallRpc(string methodName) { }
    public virtual void BeforeInvokeRpc(string methodName) { }
    public virtual void AfterInvokeRpc(string methodName) { }
    public virtual void BeforeDeserializeRpcParam(string methodName) { }
    public virtual void AfterDeserializeRpcParam(string methodName) { }
    public virtual void BeforeEntityOnFieldChanged(IPropertyEntityClient entity, string fieldName) { }
    public virtual void AfterEntityOnFieldChanged(IPropertyEntityClient entity, string fieldName) { }
    public virtual void BeforeComponentOnFieldChanged(IPropertyComponentClient component, string fieldName) { }
    public virtual void AfterComponentOnFieldChanged(IPropertyComponentClient component, string fieldName) { }
    public virtual void BeforeCustomObjectOnFieldChanged(ICustomTypeClient customType, string fieldName) { }
    public virtual void AfterCustomObjectOnFieldChanged(ICustomTypeClient customType, string fieldName) { }
    public virtual void BeforeCustomDictChanged(ICustomTypeClient customDict, byte opType) { }
    public virtual void AfterCustomDictChanged(ICustomTypeClient customDict, byte opType) { }
    public virtual void BeforeCustomListChanged(ICustomTypeClient customList, byte opType) { }
    public virtual void AfterCustomListChanged(ICustomTypeClient customList, byte opType) { }
    public virtual void BeforePropertyChangeSerialization(IPropertyOwner owner) { }
    public virtual void AfterPropertyChangeSerialization(IPropertyOwner owner) { }
    public virtual void BeforePropertyChangeDeserialization(IPropertyEntityClient entity) { }
    public virtual void AfterPropertyChangeDeserialization(IPropertyEntityClient entity) { }
}

/// <summary>The place for a profiler that logs. As it stands it writes nothing.</summary>
public class LogFrameworkProfiler : BaseFrameworkProfiler;
