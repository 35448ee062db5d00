namespace Vexmoor.CustomScene.Runtime.Rendering;

/// <summary>Draws the pieces of a world that are attached to it.</summary>
public class SubsceneRenderer : IDisposable {
    public void Update() { }
    public void Render() { }
    public void AddSubsceneProxy(SubsceneProxy proxy) { }
    public void RemoveSubsceneProxy(SubsceneProxy proxy) { }
    public virtual void Dispose() { }
}
