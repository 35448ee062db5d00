using Engine;
using Engine.Graphics;
using Engine.Scenes;

namespace ZkQS.Render;

/// <summary>Lends textures to draw into. One that came back waits a while for somebody who wants the same kind.</summary>
public sealed class QS_RenderLevel_RT {
    /// <summary>Equal textures have equal ones.</summary>
    readonly record struct RTKey(int width, int height, int depthBits, bool needStencil, TextureFormat format);

    const double kTTLSeconds = 15;
    const int DefaultSide = 512;

    readonly Dictionary<RTKey, Stack<RenderTexture>> m_pool = new(64);
    readonly Dictionary<RenderTexture, RTKey> m_rtToKey = new(256);
    readonly Dictionary<RenderTexture, double> m_pendingDestroy = new(256);
    readonly List<RenderTexture> expired = new(16);

    public QS_RenderLevel_RT() => QS_RenderLevel_RT_Driver.Register(this);

    /// <summary>With depth. A side below 1 is 512.</summary>
    public RenderTexture NewRenderTexture(int width, int height) => NewRenderTexture(width, height, 16, false);

    public RenderTexture NewRenderTexture(int width, int height, bool needDepth, bool needStencil) =>
        NewRenderTexture(width, height, needDepth ? 16 : 0, needStencil);

    public RenderTexture NewRenderTexture(int width, int height, int depthBits) => NewRenderTexture(width, height, depthBits, false);

    /// <summary>Its depth always holds a stencil, and there always is one: the bits only tell textures apart.</summary>
    public RenderTexture NewRenderTexture(int width, int height, int depthBits, bool needStencil, TextureFormat? format = null) {
        var key = new RTKey(width < 1 ? DefaultSide : width, height < 1 ? DefaultSide : height,
            Math.Clamp(depthBits, 0, 32), needStencil, format ?? TextureFormat.Rgba8);
        if (m_pool.TryGetValue(key, out var waiting))
            while (waiting.TryPop(out var known)) {
                m_pendingDestroy.Remove(known);
                if (known.Alive()) return known;
            }
        var made = new RenderTexture(key.width, key.height, key.format, depth: true, mips: true) {
            Name = $"QS_RT_{key.width}x{key.height}_d{key.depthBits}_s{(needStencil ? 1 : 0)}",
        };
        m_rtToKey.Add(made, key);
        return made;
    }

    /// <summary>Takes a texture back, also one that was made elsewhere. False for none.</summary>
    public bool ReturnNewRenderTexture(RenderTexture? texture, bool bForceDestroy) {
        if (!texture.Alive() || m_pendingDestroy.ContainsKey(texture)) return false;       // else two would get the same one
        if (bForceDestroy) {
            m_rtToKey.Remove(texture);
            texture.DestroyNow();
            return true;
        }
        if (!m_rtToKey.TryGetValue(texture, out var key)) m_rtToKey.Add(texture, key = new(texture.Width, texture.Height, 24, false, texture.Format));
        if (!m_pool.TryGetValue(key, out var waiting)) m_pool.Add(key, waiting = new(8));
        QS_RenderLevel_RT_Driver.Register(this);        // again: some come back when it has ended
        m_pendingDestroy.Add(texture, Time.Real + kTTLSeconds);
        waiting.Push(texture);
        return true;
    }

    public void SetModelCamera(Camera? camera) { }

    /// <summary>Ends all that wait; those in use stay with their holders.</summary>
    public void UnInit() {
        QS_RenderLevel_RT_Driver.Unregister(this);
        foreach (var texture in m_pendingDestroy.Keys) texture.DestroyNow();
        m_pendingDestroy.Clear();
        m_pool.Clear();
        m_rtToKey.Clear();
    }

    internal void Tick(double now) {
        if (m_pendingDestroy.Count == 0) return;
        foreach (var (texture, deadline) in m_pendingDestroy) if (deadline <= now) expired.Add(texture);
        foreach (var texture in expired) {
            m_pendingDestroy.Remove(texture);
            m_rtToKey.Remove(texture);
            texture.DestroyNow();
        }
        expired.Clear();
    }
}

/// <summary>Ends textures that nobody has wanted for a while.</summary>
sealed class QS_RenderLevel_RT_Driver : Component {
    static QS_RenderLevel_RT_Driver? s_instance;

    readonly List<QS_RenderLevel_RT> m_instances = new(8);

    public static void Register(QS_RenderLevel_RT pool) {
        var all = EnsureCreated().m_instances;
        if (!all.Contains(pool)) all.Add(pool);
    }

    public static void Unregister(QS_RenderLevel_RT pool) { if (s_instance.Alive()) s_instance.m_instances.Remove(pool); }

    static QS_RenderLevel_RT_Driver EnsureCreated() {
        if (s_instance.Alive()) return s_instance;
        var holder = new SceneObject("[QS_RenderLevel_RT_Driver]") { Scene = Scene.Persistent };
        return s_instance = holder.Add<QS_RenderLevel_RT_Driver>();
    }

    protected override void OnUpdate() { for (int i = m_instances.Count - 1; i >= 0; i--) m_instances[i].Tick(Time.Real); }
}
