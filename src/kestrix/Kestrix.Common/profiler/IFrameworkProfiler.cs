using Kestrix.Common.Entity;

namespace Kestrix.Common;

/// <summary>Hears of the framework's costly steps. Lengths are in bytes.</summary>
public interface IFrameworkProfiler {
    void BeforeServerPutProperties(BaseEntity entity, int length);
    void AfterServerPutProperties(BaseEntity entity, int length);
    void BeforeClientPutProperties(ClientEntity entity, int length);
    void AfterClientPutProperties(ClientEntity entity, int length);
    void BeforeServerGetProperties(BaseEntity entity);
    void AfterServerGetProperties(BaseEntity entity, int length);
    void BeforeServerGetOtherProperties(BaseEntity entity);
    void AfterServerGetOtherProperties(BaseEntity entity, int length);
    void BeforeServerGetMigrateProperties(BaseEntity entity);
    void AfterServerGetMigrateProperties(BaseEntity entity, int length);
    void BeforeCallRpc(string methodName);
    void AfterCallRpc(string methodName);
    void BeforeInvokeRpc(string methodName);
    void AfterInvokeRpc(string methodName);
    void BeforeDeserializeRpcParam(string methodName);
    void AfterDeserializeRpcParam(string methodName);
}
