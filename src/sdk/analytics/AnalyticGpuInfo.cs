namespace Zk;

/// <summary>A graphics card, and its memory in megabytes.</summary>
public sealed class AnalyticGpuInfo {
    public string name = Engine.App.Device.GraphicsName, mem_size = Engine.App.Device.GraphicsMegabytes.ToString();
}
