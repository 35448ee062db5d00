using Engine.Assets;

namespace Engine.Scenes;

/// <summary>A prefab: a tree of objects to make instances of.</summary>
public sealed class ObjectTemplate : Asset {
    internal ObjectTemplate() { }

    /// <summary>To search, read and change. It lies in no scene and gets no callback.</summary>
    public SceneObject Root { get; internal set; } = null!;

    /// <summary>A copy of <see cref="Root"/>, below a parent or as a root object of the active scene.</summary>
    public SceneObject Instantiate(Transform? parent = null, bool startInactive = false) => Root.Copy(parent, startInactive);

    private protected override void TakeOver(Asset fresh) => (Root, ((ObjectTemplate)fresh).Root) = (((ObjectTemplate)fresh).Root, Root);

    /// <inheritdoc/>
    protected override void OnReleased() => Root.DestroyNow();

    internal override void AddSlow(List<IGetsReady> into) => Root?.GatherBelow(true, into);

    internal sealed class Reader : AssetReader {
        public override Type Kind => typeof(ObjectTemplate);

        public override object Decode(ReadOnlyMemory<byte> data) => Decode("", data, new Gatherer([]));

        internal override object Decode(string path, ReadOnlyMemory<byte> data, ContentVisitor visitor) =>
            new ObjectReader(ObjectPlan.OfTemplate(ContentNode.Read(path, data), AssetData.NameOf(path), visitor));

        public override Asset Create(object decoded) => new ObjectTemplate();

        internal override bool Fill(Asset asset, object decoded, LoadTime time) {
            var objects = (ObjectReader)decoded;
            bool done = objects.Advance(time);
            if (objects.Roots.Count > 0) ((ObjectTemplate)asset).Root = objects.Roots[0];
            return done;
        }

        internal override void Drop(object decoded) => ((ObjectReader)decoded).Drop();
    }
}
