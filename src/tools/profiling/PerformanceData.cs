/*
 * Carries one sample of frame costs and turns it into a Chinese text report. A caller fills the
 * public fields, and ToString prints them section by section without computing or checking
 * anything, so a field nobody set shows as zero. Memory values pass through FormatBytes, which
 * picks the unit. Both methods format in the invariant culture, so a report reads the same
 * whatever the language of the machine.
 */
using System.Globalization;
using System.Text;

namespace Client.Tools;

/// <summary>What one moment of the game costs: times in milliseconds, memory in bytes.</summary>
public struct PerformanceData {
    public int frameCount;
    public float fps, cpuFrameTime, behaviourUpdateTime, lateBehaviourUpdateTime, particleUpdateTime,
        uguiRenderUpdateBatchesTime, postLateUpdateAllRenderersTime,
        postLateUpdateAllSkinnedMeshesTime, physicsTime, animationTime, gcTime, uiTime, audioTime, networkTime;
    public long systemMemory, totalMemory, managedHeap, unmanagedHeap, reservedMemory, unreservedMemory,
        textureMemory, meshMemory, materialMemory, shaderMemory, audioMemory,
        animationMemory, fontMemory, renderTextureMemory, spriteMemory, scriptMemory, scriptHeapReservedMemory, scriptHeapUsedMemory;
    public float gpuTime, inl_RenderCameraStack;
    public int drawCalls, batches, triangles, vertices, setPassCalls;
    public float waitForTargetFPS, waitForGfxThread;

    /// <summary>
    /// The order matters, since FormatBytes uses the number of divisions by 1024 as the index.
    /// </summary>
    static readonly string[] units = ["B", "KB", "MB", "GB", "TB"];

    /// <summary>1536 gives "1.50 KB".</summary>
    public static string FormatBytes(long bytes) {
        double value = bytes;
        int unit = 0;
        // The comparison is strict, so 1024 stays "1024.00 B" while 1025 becomes "1.00 KB". The
        // second condition stops at the last unit, so larger values become a long number of TB
        // instead of running off the array. A negative value never enters the loop and is printed
        // in B.
        for (; value > 1024 && unit < units.Length - 1; unit++) value /= 1024;
        return string.Create(CultureInfo.InvariantCulture, $"{value:F2} {units[unit]}");
    }

    public override readonly string ToString() {
        var text = new StringBuilder(2048);
        // The parameter must stay a FormattableString. With a plain string the interpolation would
        // be done at the call in the current culture, and some machines would print a decimal
        // comma.
        void Line(FormattableString line) => text.AppendLine(line.ToString(CultureInfo.InvariantCulture));
        Line($"【性能概览】");
        Line($"帧计数: {frameCount} | 帧率(FPS): {fps:F2}");
        text.Append('-', 40).AppendLine();
        // The leading line end puts an empty line between two sections.
        Line($"\n【CPU 性能】");
        Line($"主线程耗时: {cpuFrameTime:F2} ms (总帧时间)");
        Line($"├─ Update逻辑: {behaviourUpdateTime:F2} ms");
        Line($"├─ LateUpdate逻辑: {lateBehaviourUpdateTime:F2} ms");
        Line($"├─ 物理计算: {physicsTime:F2} ms");
        Line($"├─ 动画系统: {animationTime:F2} ms");
        Line($"├─ UI 处理: {uiTime:F2} ms");
        Line($"├─ 音频处理: {audioTime:F2} ms");
        Line($"├─ 网络通信: {networkTime:F2} ms");
        Line($"└─ 垃圾回收(GC): {gcTime:F2} ms");
        Line($"\n【GPU 性能】");
        Line($"GPU 总耗时: {gpuTime:F2} ms");
        Line($"Inl_RenderCameraStack渲染耗时: {inl_RenderCameraStack:F2} ms (CPU→GPU提交)");
        Line($"渲染负载:");
        Line($"├─ Draw Calls: {drawCalls}");
        Line($"├─ 合批次数: {batches}");
        // N0 groups the digits and drops decimals, so 1234567 is printed as 1,234,567.
        Line($"├─ 三角面数: {triangles:N0}");
        Line($"├─ 顶点数: {vertices:N0}");
        Line($"└─ SetPass 调用: {setPassCalls}");
        Line($"\n【内存使用】");
        Line($"系统内存: {FormatBytes(systemMemory)}");
        Line($"总内存: {FormatBytes(totalMemory)}");
        Line($"├─ 托管堆: {FormatBytes(managedHeap)}");
        Line($"├─ 非托管堆: {FormatBytes(unmanagedHeap)}");
        Line($"预留内存: {FormatBytes(reservedMemory)}");
        Line($"└─ 未使用的预留内存: {FormatBytes(unreservedMemory)}");
        // Used comes before reserved here, the reverse of the order in which the fields are
        // declared.
        Line($"脚本堆内存: {FormatBytes(scriptHeapUsedMemory)} (使用) / {FormatBytes(scriptHeapReservedMemory)} (分配)");
        Line($"资源内存:");
        Line($"├─ 纹理: {FormatBytes(textureMemory)}");
        Line($"├─ 网格: {FormatBytes(meshMemory)}");
        Line($"├─ 材质: {FormatBytes(materialMemory)}");
        Line($"├─ Shader: {FormatBytes(shaderMemory)}");
        Line($"├─ 音频: {FormatBytes(audioMemory)}");
        Line($"├─ 动画: {FormatBytes(animationMemory)}");
        Line($"├─ 字体: {FormatBytes(fontMemory)}");
        Line($"├─ 渲染纹理: {FormatBytes(renderTextureMemory)}");
        Line($"├─ 精灵: {FormatBytes(spriteMemory)}");
        Line($"└─ 脚本: {FormatBytes(scriptMemory)}");
        Line($"\n【其他统计】");
        Line($"等待目标帧率时间: {waitForTargetFPS:F2} ms");
        Line($"等待渲染线程时间: {waitForGfxThread:F2} ms");
        return text.ToString();
    }
}
