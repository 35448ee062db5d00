using System.Numerics;
using Client.Base;
using Engine;
using Engine.Effects;
using Engine.Graphics;
using Engine.Maths;
using Engine.Scenes;
using Vexmoor;

namespace Client.Stage;

/// <summary>Objects that come and go together in a streamed world, and the box around them. Levels are cut along these.</summary>
public partial class Member : Component {
    /// <summary>One object of a member; the same object is the same child.</summary>
    public sealed class Child : IEquatable<Child> {
        public SceneObject? sceneNode;
        public int sceneNodeHash;
        public Member? member;
        /// <summary>Only while it is enabled.</summary>
        public Renderer? renderer;
        public Bounds rendererBounds;
        public int layer;
        /// <summary>Seen in the running pass.</summary>
        public bool processed;

        public void Init(SceneObject sceneNode, Renderer? renderer, Member member) {
            (this.sceneNode, sceneNodeHash, this.member, layer, processed) = (sceneNode, sceneNode.Id, member, sceneNode.Layer, true);
            this.renderer = renderer is { Enabled: true } ? renderer : null;
            rendererBounds = this.renderer?.Bounds ?? default;
        }

        public bool Equals(Child? other) => other != null && sceneNodeHash == other.sceneNodeHash;
        public override bool Equals(object? other) => Equals(other as Child);
        public override int GetHashCode() => sceneNodeHash;
    }

    [Stored] public CustomAssets? assets;
    /// <summary>All objects from its own on down.</summary>
    public readonly List<Child> children = [];
    /// <summary>Those that show something.</summary>
    public readonly List<Child> renderers = [];
    readonly Dictionary<Transform, Child> childTable = [];
    readonly Pool<Child> childPool = new(static () => new());
    [Stored] Bounds bVHBounds;
    Bounds totalBounds, renderBounds;
    [Stored] public bool isBVH;
    /// <summary>Added to the box on every axis.</summary>
    [Stored] public float ExtraBounds = 0.01f;
    /// <summary>Taken as the whole box if <see cref="OverrideBounds"/> says so.</summary>
    [Stored] public Bounds BoundsOverride;
    [Stored] public bool OverrideBounds;
    bool frozen, hasRenderBounds;
    /// <summary>Where it was at the last <see cref="ForceUpdate"/>.</summary>
    public Vector3 lastPosition;

    /// <summary>True of a <see cref="Sector"/>.</summary>
    public virtual bool isSector => false;

    public Bounds BVHBounds { get => bVHBounds; set => bVHBounds = value; }
    public Bounds TotalBounds => totalBounds;
    public Bounds RenderBounds => renderBounds;

    /// <summary>Its boxes stay as they are; only sectors can.</summary>
    public bool Frozen { get => frozen; set => frozen = value && isSector; }

    public void ForceUpdate(bool updateChildren) {
        if (updateChildren) UpdateChildren();
        lastPosition = Transform.Position;
    }

    public void UpdateMembers() => UpdateChildren();

    /// <summary>Looks at all its objects again.</summary>
    public void UpdateChildren() {
        if (frozen) return;
        hasRenderBounds = false;
        renderers.Clear();
        foreach (var child in children) child.processed = false;
        AddChildren(Transform);
        DropMissing();
        if (!hasRenderBounds) renderBounds = new(Transform.Position, default);
        totalBounds = renderBounds;
        totalBounds.Grow(ExtraBounds);
        if (OverrideBounds) totalBounds = BoundsOverride;
    }

    /// <summary>An object and all below it.</summary>
    public void AddChildren(Transform transform) {
        if (!childTable.TryGetValue(transform, out var child)) {
            childTable.Add(transform, child = childPool.Take());
            children.Add(child);
        }
        child.Init(transform.SceneObject, transform.SceneObject.Get<Renderer>(), this);
        if (child.renderer != null) Count(child);
        for (int i = 0; i < transform.ChildCount; i++) AddChildren(transform.Child(i));
    }

    void Count(Child child) {
        renderers.Add(child);
        if (isSector && child.renderer is ParticleRenderer) return;
        if (hasRenderBounds) renderBounds.Include(child.rendererBounds);
        else (renderBounds, hasRenderBounds) = (child.rendererBounds, true);
    }

    void DropMissing() {
        foreach (var (transform, child) in childTable) {
            if (child.processed) continue;
            childTable.Remove(transform);
            childPool.GiveBack(child);
        }
        children.RemoveAll(static child => !child.processed);
    }
}
