/*
 * Passes its calls on to one Loader made with the given name, and drops the request numbers that
 * OnFinish gets.
 */
using ZkAsset;

namespace Vexmoor;

public class VexaResLoaderImpl(string name) : IVexaResLoader {
    readonly Loader Loader = new(name);

    public virtual void BeginRecord(bool order) => Loader.BeginRecord(order);
    public virtual void EndRecord() => Loader.EndRecord();
    public virtual void OnFinish(Action callback) => Loader.OnFinish(_ => callback());
    public virtual void Dispose() => Loader.Dispose();
}
