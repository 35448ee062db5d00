/*
 * Appends a description of graphics card, processor, memory and system to a log text, one
 * "label:value" line each, through the local function Line at the end of AddMachine.
 */
using System.Text;
using Engine;
using Engine.Graphics;
using ZkQS;

namespace Client.Tools;

/// <summary>What the log says of the machine when a game starts.</summary>
static class MachineText {
    /// <summary>A line for each of its properties.</summary>
    public static StringBuilder AddMachine(this StringBuilder text) {
        var device = App.Device;
        Line("SystemInfo.graphicsDeviceName", device.GraphicsName);
        // Derived only from whether there is a GPU, not asked of the device.
        Line("SystemInfo.graphicsDeviceType", Gpu.IsPresent ? "OpenGL" : "None");
        Line("SystemInfo.graphicsDeviceVendor", device.GraphicsVendor);
        Line("SystemInfo.graphicsDeviceVersion", device.GraphicsVersion);
        Line("SystemInfo.maxTextureSize", Gpu.Limit(GpuLimit.TextureSize));
        Line("SystemInfo.graphicsMemorySize", device.GraphicsMegabytes);
        Line("SystemInfo.processorType", device.ProcessorType);
        Line("SystemInfo.processorCount", device.ProcessorCount);
        Line("SystemInfo.processorFrequency", device.ProcessorMegahertz);
        Line("SystemInfo.operatingSystem", device.OperatingSystem);
        Line("SystemInfo.deviceType", device.IsPhone ? "Handheld" : "Desktop");
        Line("SystemInfo.systemMemorySize", device.MemoryMegabytes);
        Line("Graphics.activeTier", ToolHooks.GraphicsTier.Ask(""));
        Line("QualitySettings.currentLevel", QS_QualitySystem.Instance.GetDriverDetialLevel());
        // The same builder that came in, so further calls can be chained to it.
        return text;

        // Ends with a plain line feed on each platform. Eight processors give
        // "SystemInfo.processorCount:8", and a null value leaves nothing after the colon.
        void Line(string label, object value) => text.Append(label).Append(':').Append(value).Append('\n');
    }
}
