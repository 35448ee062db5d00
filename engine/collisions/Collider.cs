using Engine.Scenes;

namespace Engine.Collisions;

/// <summary>A shape that queries find and bodies bump into. It takes part while it is enabled in the tree.</summary>
public abstract partial class Collider : Component {
    internal readonly Proxy Proxy;

    private protected Collider() => Proxy = new(this);

    /// <summary>Queries find it, bodies pass through it.</summary>
    [Stored] public bool IsTrigger {
        get;
        set {
            if (field == value) return;
            bool wasIn = Proxy.IsIn;
            if (wasIn) Colliders.Remove(Proxy);
            field = value;
            if (wasIn) Colliders.Add(Proxy);
        }
    }

    /// <summary>The box around it in the world.</summary>
    public Bounds Bounds => ShapeNow().Bounds;

    /// <summary>What it fills in the world at this moment.</summary>
    internal abstract Shape ShapeNow();

    /// <inheritdoc/>
    protected override void OnEnabled() => Colliders.Add(Proxy);
    /// <inheritdoc/>
    protected override void OnDisabled() => Colliders.Remove(Proxy);

    private protected void Reshaped() {
        if (!Proxy.IsIn) return;
        MainThread.Check();
        Colliders.Refresh(Proxy);
    }
}
