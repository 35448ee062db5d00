using System.Runtime.CompilerServices;
using System.Runtime.InteropServices;
using Engine.Graphics;
using Engine.Scenes;

namespace Engine.UI;

/// <summary>
/// What one canvas shows. The tree below it is walked when something came or went, and the vertices of all graphics are gathered
/// into few draws. Where only some graphics have changed or moved, they are replaced in place; otherwise nothing happens.
/// </summary>
sealed unsafe class CanvasContent(Canvas canvas) {
    /// <summary>A graphic, or a canvas below this one, in the order of the tree.</summary>
    internal struct Item {
        public Graphic? Graphic;
        public Canvas? Child;
        public MaskStep Step;
        public int Level, Mask, Clip;                   // the mask's number, so that neighbours aren't drawn in one another's
        public float Alpha;
        public Pose* Pose;
        public uint Version;
        public Matrix4 Place;                           // in the space of the canvas, when it was gathered

        /// <summary>A point of the canvas in the graphic's own space, if both lie flat on each other and nothing has moved since.</summary>
        public readonly Vector2? Find(Vector2? onCanvas) {
            if (onCanvas is not { } p || Scenes.Pose.Fresh(Pose)->Version != Version) return null;
            ref readonly var m = ref Place;
            if (m.C0.Y != 0 || m.C0.Z != 0 || m.C1.X != 0 || m.C1.Z != 0 || m.C3.Z != 0 || m.C0.X == 0 || m.C1.Y == 0) return null;
            return new((p.X - m.C3.X) / m.C0.X, (p.Y - m.C3.Y) / m.C1.Y);
        }
    }

    /// <summary>What masks and groups above mean for an object.</summary>
    struct Scope { public float Alpha; public int Level, Mask, Clip; }

    /// <summary>Where the corners and indices of an item lie, and the box that it may fill without getting in the way of others.</summary>
    struct Spot {
        public Vector4 Box;                             // left, lower, and the other two edges with their sign turned
        public int FirstDraw, LastDraw;                 // -1: shows nothing
        public int Vertex, Vertices, Index, Indices;
        public bool IsChanged;
    }

    const int DeepestMask = 255;

    readonly List<Item> items = [];
    readonly List<int> changed = [], moving = [];       // numbers of items; moving: texts that are put on whole pixels when they stand still
    readonly List<int> indices = [];
    Spot[] spots = [];
    readonly CanvasClips clips = new();
    readonly List<Canvas> children = [];
    readonly List<CanvasDraw> draws = [];
    readonly Mesh mesh = new() { Name = "Canvas" };
    Vector3[] positions = [];
    Colour32[] colours = [];
    Vector4[] uv0 = [], uv1 = [];
    int drawCount, vertexCount;
    bool treeIsOld = true, isOld = true;
    uint writesSeen, canvasVersion;
    int screenSeen;
    float alpha = 1;
    int level;

    /// <summary>Rises when a canvas fits itself to another screen: its pixels lie elsewhere then.</summary>
    public static int ScreenVersion { get; set; }

    /// <summary>The box around everything, in the space of the canvas; it rises with each change.</summary>
    public Bounds Box { get; private set; }
    public int BoxVersion { get; private set; }

    public ReadOnlySpan<Item> Items => CollectionsMarshal.AsSpan(items);
    public IReadOnlyList<Canvas> Children => children;

    /// <summary>How often something was gathered or replaced so far, for figures and tests.</summary>
    public int Gathered { get; private set; }

    /// <summary>Graphics that were replaced in place so far.</summary>
    public int Replaced { get; private set; }
    public int DrawCount => drawCount;

    public void MarkTree() => treeIsOld = true;

    /// <summary>Its mesh, its material or its tint is another one.</summary>
    public void Mark(Graphic graphic) {
        if (isOld || treeIsOld) return;
        if ((uint)graphic.ShownAs < (uint)items.Count && items[graphic.ShownAs].Graphic == graphic) Change(graphic.ShownAs);
        else isOld = true;
    }

    /// <summary>Brings the list of graphics up to date.</summary>
    public void FollowTree() {
        if (treeIsOld) Collect();
    }

    /// <summary>Brings everything up to date, after all meshes were filled.</summary>
    public void Follow() {
        FollowTree();
        foreach (var child in children) child.Content.Follow();
        if (isOld || screenSeen != ScreenVersion || !FollowChanges()) Gather();
    }

    public void Release() => mesh.DestroyNow();

    // ---- the tree ----

    void Collect() {
        treeIsOld = false;
        isOld = true;
        items.Clear();
        clips.Clear();
        children.Clear();
        Walk(canvas.Transform, new() { Alpha = alpha, Level = level, Mask = -1, Clip = clips.AddAll(RectMask.Above(canvas)) }, true);
    }

    void Walk(Transform at, Scope scope, bool isTop) {
        if (!isTop && Canvas.On(at) is { } below) {
            if (below.Enabled) AddChild(below, scope);
            return;
        }
        if (at is UIRect rect) rect.IsTreeMarked = false;
        Graphic? graphic = null;
        RectMask? clip = null;
        bool hasMask = false, hidesShape = false;
        foreach (var c in at.SceneObject.Components)
            switch (c) {
                case Graphic g: if (g.Enabled) graphic ??= g; break;
                case RectMask { Enabled: true } r: clip ??= r; break;
                case Mask { Enabled: true } m: (hasMask, hidesShape) = (true, !m.ShowGraphic); break;
                case UIGroup { Enabled: true } group: scope.Alpha = (group.IgnoresParents ? 1 : scope.Alpha) * group.Alpha; break;
            }

        int shape = -1;
        if (graphic != null) {
            graphic.Shower = canvas;
            bool masks = hasMask && scope.Level < DeepestMask;
            var item = new Item { Graphic = graphic, Alpha = scope.Alpha, Pose = at.Pose, Level = scope.Level, Mask = scope.Mask, Clip = scope.Clip, Step = scope.Level > 0 ? MaskStep.Inside : MaskStep.None };
            if (masks) { (item.Step, item.Mask) = (MaskStep.Raise, hidesShape ? ~items.Count : items.Count); shape = items.Count; }
            else if (!graphic.Maskable) (item.Step, item.Level, item.Mask, item.Clip) = (MaskStep.None, 0, -1, -1);
            graphic.ShownAs = items.Count;
            items.Add(item);
        }
        if (clip != null) scope.Clip = clips.Add(clip, scope.Clip);
        if (shape >= 0) (scope.Level, scope.Mask) = (scope.Level + 1, shape);
        foreach (var child in at.Children) if (child.SceneObject.Active) Walk(child, scope, false);
        if (shape >= 0) items.Add(items[shape] with { Step = MaskStep.Lower, Level = scope.Level });
    }

    void AddChild(Canvas child, Scope scope) {
        children.Add(child);
        if (child.OwnOrder) scope.Level = 0;
        else items.Add(new() { Child = child });
        var content = child.Content;
        if (content.alpha == scope.Alpha && content.level == scope.Level) return;
        (content.alpha, content.level) = (scope.Alpha, scope.Level);
        content.MarkTree();
    }

    // ---- what has changed or moved ----

    void Change(int item) {
        if (spots[item].IsChanged) return;
        spots[item].IsChanged = true;
        changed.Add(item);
    }

    /// <summary>Replaces the graphics that have changed or moved; false when everything must be gathered anew.</summary>
    bool FollowChanges() {
        var own = Pose.Fresh(canvas.Transform.Pose);
        if (writesSeen == Pose.Writes && changed.Count + moving.Count == 0) return true;
        var toCanvas = own->World.Inverse;
        if (writesSeen != Pose.Writes && !FindMoved(own->Version != canvasVersion, toCanvas)) return false;
        (writesSeen, canvasVersion) = (Pose.Writes, own->Version);
        foreach (int i in moving) Change(i);
        if (changed.Count == 0) return true;
        if (changed.Count * 8 > items.Count) return false;              // then gathering takes less

        moving.Clear();
        var (pixels, start) = PixelRows();
        foreach (int i in changed) {
            if (!Replace(i, toCanvas, pixels, start)) return false;
            spots[i].IsChanged = false;
        }
        Replaced += changed.Count;
        changed.Clear();
        Gathered++;
        return true;
    }

    // False when a clip rectangle has moved.
    bool FindMoved(bool canvasMoved, in Matrix4 toCanvas) {
        var all = CollectionsMarshal.AsSpan(items);
        for (int i = 0; i < all.Length; i++) {
            ref var item = ref all[i];
            if (item.Pose == null) continue;
            var pose = Pose.Fresh(item.Pose);
            if (pose->Version == item.Version) continue;
            if (canvasMoved && Near(toCanvas * pose->World, item.Place)) item.Version = pose->Version;          // it went along with the canvas
            else Change(i);
        }
        return !clips.HaveMoved(canvasMoved, toCanvas);
    }

    // Less than a hundredth of a unit, which no screen shows.
    public static bool Near(in Matrix4 a, in Matrix4 b) {
        var most = Vector4.Max(Vector4.Max(Vector4.Abs(a.C0 - b.C0), Vector4.Abs(a.C1 - b.C1)) * 1000, Vector4.Abs(a.C3 - b.C3));
        return most.X < 0.01f && most.Y < 0.01f && most.Z < 0.01f;
    }

    // False when it needs another place, another draw, or another place in their order.
    bool Replace(int number, in Matrix4 toCanvas, float pixels, float start) {
        ref var item = ref CollectionsMarshal.AsSpan(items)[number];
        ref var spot = ref spots[number];
        if (item.Step is MaskStep.Raise or MaskStep.Lower) return false;
        var graphic = item.Graphic!;
        var shown = graphic.FilledMesh;
        var pose = Pose.Fresh(item.Pose);
        var now = item with { Version = pose->Version, Place = toCanvas * pose->World };
        bool isMoving = graphic is Label && item.Alpha > 0 && !Near(item.Place, now.Place), isShown = Shows(now, out var box);
        if (isShown) {
            if (spot.FirstDraw < 0 || spot.Indices == 0 || shown.Parts.Count > 1) return false;
            if (shown.Vertices.Count > spot.Vertices || shown.Triangles.Count > spot.Indices) {
                graphic.Room = (shown.Vertices.Count * 3 / 2, shown.Triangles.Count * 3 / 2);
                return false;
            }
            var part = shown.Parts[0];
            if (!draws[spot.FirstDraw].Fits(part.IsOwn ? graphic.MainTexture : part.Texture, part.Material.Alive() ? part.Material : graphic.DrawnMaterial, item.Step, item.Mask, item.Clip)) return false;
            var edges = Edges(box);
            if (Vector4.Min(edges, spot.Box) != spot.Box) {
                if (!KeepsOrder(number, edges)) return false;
                spot.Box = edges;
            }
        }
        item = now;
        if (isMoving) moving.Add(number);
        if (spot.FirstDraw < 0) return true;

        indices.Clear();
        if (isShown) {
            int count = shown.Vertices.Count;
            WriteVertices(item, spot.Vertex, isMoving, pixels, start);
            mesh.Replace<Vector3>(VertexData.Position, spot.Vertex, positions.AsSpan(spot.Vertex, count));
            mesh.Replace<Colour32>(VertexData.Colour, spot.Vertex, colours.AsSpan(spot.Vertex, count));
            mesh.Replace<Vector4>(VertexData.Uv0, spot.Vertex, uv0.AsSpan(spot.Vertex, count));
            mesh.Replace<Vector4>(VertexData.Uv1, spot.Vertex, uv1.AsSpan(spot.Vertex, count));
            AddTriangles(indices, CollectionsMarshal.AsSpan(shown.Triangles), spot.Vertex, spot.Indices);
            if (Vector3.Min(box.Min, Box.Min) != Box.Min || Vector3.Max(box.Max, Box.Max) != Box.Max) {
                Box = Bounds.Between(Vector3.Min(box.Min, Box.Min), Vector3.Max(box.Max, Box.Max));
                BoxVersion++;
            }
        } else AddTriangles(indices, default, spot.Vertex, spot.Indices);
        mesh.ReplaceIndices(spot.FirstDraw, spot.Index, CollectionsMarshal.AsSpan(indices));
        return true;
    }

    // Whether a graphic with another box still lies over all earlier ones that it meets, and under all later ones.
    bool KeepsOrder(int number, Vector4 box) {
        int draw = spots[number].FirstDraw;
        for (int i = 0; i < items.Count; i++) {
            ref readonly var other = ref spots[i];
            if (other.FirstDraw < 0 || (i < number ? other.LastDraw <= draw : other.FirstDraw >= draw) || i == number) continue;
            if (box.X < -other.Box.Z && box.Y < -other.Box.W && other.Box.X < -box.Z && other.Box.Y < -box.W) return false;
        }
        return true;
    }

    static Vector4 Edges(in Bounds box) {
        Vector3 min = box.Min, max = box.Max;
        return new(min.X, min.Y, -max.X, -max.Y);
    }

    // ---- the draws ----

    void Gather() {
        bool wasMoving = moving.Count > 0;
        isOld = false;
        screenSeen = ScreenVersion;
        Gathered++;
        changed.Clear();
        moving.Clear();
        if (spots.Length < items.Count) spots = new Spot[Math.Max(items.Count, spots.Length * 2)];
        var (pixels, start) = PixelRows();
        (drawCount, vertexCount) = (0, 0);
        var own = Pose.Fresh(canvas.Transform.Pose);
        var toCanvas = own->World.Inverse;
        clips.Follow(toCanvas);
        var (min, max) = (new Vector3(float.MaxValue), new Vector3(float.MinValue));
        int barrier = 0;                                // nothing joins what lies before a canvas between
        var all = CollectionsMarshal.AsSpan(items);
        for (int i = 0; i < all.Length; i++) {
            ref var item = ref all[i];
            ref var spot = ref spots[i];
            spot = new() { FirstDraw = -1 };
            if (item.Child != null) {
                NextDraw().Child = item.Child;
                barrier = drawCount;
                continue;
            }
            var pose = Pose.Fresh(item.Pose);
            var placeBefore = item.Place;
            (item.Version, item.Place) = (pose->Version, toCanvas * pose->World);
            var graphic = item.Graphic!;
            bool isMoving = graphic is Label && item.Alpha > 0 && (placeBefore.C3.W == 0 ? wasMoving : !Near(placeBefore, item.Place));
            if (isMoving) moving.Add(i);
            if (!Shows(item, out var box)) continue;
            min = Vector3.Min(min, box.Min);
            max = Vector3.Max(max, box.Max);

            var shown = graphic.FilledMesh;
            int first = vertexCount, count = Math.Max(shown.Vertices.Count, graphic.Room.Vertices);
            Reserve(vertexCount += count);
            WriteVertices(item, first, isMoving, pixels, start);
            spot = new() { Box = Edges(box), FirstDraw = int.MaxValue, Vertex = first, Vertices = count };
            var material = graphic.DrawnMaterial;
            var texture = graphic.MainTexture;
            foreach (ref readonly var part in CollectionsMarshal.AsSpan(shown.Parts)) {
                if (part.EndIndex == part.FirstIndex) continue;
                if (shown.Parts.Count > 1) box = Bounds.Between(part.Min, part.Max).Transformed(item.Place);
                int d = DrawFor(part.IsOwn ? texture : part.Texture, part.Material.Alive() ? part.Material : material, item, box, barrier);
                var draw = draws[d];
                draw.Boxes.Add(box.Min, box.Max);
                (spot.FirstDraw, spot.LastDraw) = (Math.Min(spot.FirstDraw, d), Math.Max(spot.LastDraw, d));
                var triangles = CollectionsMarshal.AsSpan(shown.Triangles)[part.FirstIndex..part.EndIndex];
                if (shown.Parts.Count == 1) (spot.Index, spot.Indices) = (draw.Triangles.Count, Math.Max(triangles.Length, graphic.Room.Indices));
                AddTriangles(draw.Triangles, triangles, first, spot.Indices);
            }
        }
        (writesSeen, canvasVersion) = (Pose.Writes, own->Version);
        Box = min.X > max.X ? default : Bounds.Between(min, max);
        BoxVersion++;
        FillMesh();
    }

    /// <summary>Whether something of it can be seen, and the box around that in the space of the canvas.</summary>
    bool Shows(in Item item, out Bounds box) {
        var shown = item.Graphic!.FilledMesh;
        box = default;
        if (item.Alpha <= 0 || shown.Triangles.Count == 0) return false;
        box = Bounds.Between(shown.Min, shown.Max).Transformed(item.Place);
        return item.Clip < 0 || clips.Meets(item.Clip, box);
    }

    int DrawFor(Texture? texture, Material material, in Item item, in Bounds box, int barrier) {
        Vector3 min = box.Min, max = box.Max;
        for (int d = drawCount - 1; d >= barrier; d--) {
            if (draws[d].Fits(texture, material, item.Step, item.Mask, item.Clip)) return d;
            if (draws[d].Boxes.Meets(min, max)) break;
        }
        var draw = NextDraw();
        (draw.Texture, draw.Material, draw.Step, draw.Level, draw.Mask, draw.Clip) = (texture, material, item.Step, item.Level, item.Mask, item.Clip);
        draw.IsHidden = item.Step == MaskStep.Lower || item.Step == MaskStep.Raise && item.Mask < 0;
        return drawCount - 1;
    }

    CanvasDraw NextDraw() {
        if (drawCount == draws.Count) draws.Add(new());
        var draw = draws[drawCount++];
        draw.Begin();
        return draw;
    }

    void Reserve(int vertices) {
        if (vertices <= positions.Length) return;
        int room = Math.Max(vertices, Math.Max(64, positions.Length * 2));
        Array.Resize(ref positions, room);
        Array.Resize(ref colours, room);
        Array.Resize(ref uv0, room);
        Array.Resize(ref uv1, room);
    }

    void WriteVertices(in Item item, int first, bool isMoving, float pixels, float start) {
        var graphic = item.Graphic!;
        var shown = graphic.FilledMesh;
        bool isTurned = item.Clip >= 0 && clips[item.Clip].IsTurned;
        var place = isTurned ? clips[item.Clip].ToSpace * item.Place : item.Place;
        var factor = graphic.Tint * new Colour(1, 1, 1, item.Alpha);
        bool isPlain = factor == Colour.White;
        int at = first;
        foreach (ref readonly var v in CollectionsMarshal.AsSpan(shown.Vertices)) {
            positions[at] = place.Point(v.Position);
            colours[at] = isPlain ? v.Colour : (Colour32)((Colour)v.Colour * factor);
            uv0[at] = v.UV0;
            uv1[at++] = v.UV1;
        }
        if (graphic is Label && !isMoving && !isTurned && pixels > 0) StandOnPixels(shown.Lines, first, at, item.Place, pixels, start);
    }

    /// <summary>Pixels a unit of the canvas, and the row where its space begins; nothing when it isn't flat on the screen.</summary>
    (float Pixels, float Start) PixelRows() {
        var root = canvas.Root;
        if (root.Mode == CanvasMode.World) return default;
        var place = root == canvas ? Matrix4.Identity : root.Transform.WorldToLocal * canvas.Transform.LocalToWorld;
        return MathF.Abs(place.C0.Y) + MathF.Abs(place.C1.X) > 1e-4f ? default : (place.C1.Y * root.Scale, (place.C3.Y - root.Rect.Area.Y) * root.Scale);
    }

    // Equal texts look equal wherever they stand, and their flat strokes are sharp.
    void StandOnPixels(List<(int First, float Y)> lines, int first, int last, in Matrix4 place, float pixels, float start) {
        if (place.C0.Y != 0 || place.C1.X != 0) return;
        for (int l = 0; l < lines.Count; l++) {
            float at = (place.C3.Y + lines[l].Y * place.C1.Y) * pixels + start, up = (MathF.Round(at) - at) / pixels;
            int end = l + 1 < lines.Count ? first + lines[l + 1].First : last;
            for (int i = first + lines[l].First; i < end; i++) positions[i].Y += up;
        }
    }

    // Fills up with triangles that have no area, as far as there is room for more.
    static void AddTriangles(List<int> to, ReadOnlySpan<int> from, int first, int room) {
        int at = to.Count;
        CollectionsMarshal.SetCount(to, at + Math.Max(from.Length, room));
        var span = CollectionsMarshal.AsSpan(to)[at..];
        for (int i = 0; i < from.Length; i++) span[i] = from[i] + first;
        span[from.Length..].Fill(first);
    }

    void FillMesh() {
        mesh.Set<Vector3>(VertexData.Position, positions.AsSpan(0, vertexCount));
        mesh.Set<Colour32>(VertexData.Colour, colours.AsSpan(0, vertexCount));
        mesh.Set<Vector4>(VertexData.Uv0, uv0.AsSpan(0, vertexCount));
        mesh.Set<Vector4>(VertexData.Uv1, uv1.AsSpan(0, vertexCount));
        if (mesh.PartCount < drawCount) mesh.PartCount = Math.Max(drawCount, mesh.PartCount * 2);
        for (int d = 0; d < mesh.PartCount; d++)
            if (d < drawCount || mesh.IndexCount(d) > 0) mesh.SetIndices(d < drawCount ? CollectionsMarshal.AsSpan(draws[d].Triangles) : default, d);
    }

    // ---- the picture ----

    /// <summary>Adds all draws, those of the canvases in between included: to a camera's queue, or straight to a list.</summary>
    public void Emit(DrawQueue? queue, CommandList? list) {
        var place = canvas.Transform.LocalToWorld;
        for (int d = 0; d < drawCount; d++) {
            var draw = draws[d];
            if (draw.Child != null) {
                if (draw.Child.EnabledInTree) draw.Child.Content.Emit(queue, list);
                continue;
            }
            if (!draw.Material.Alive()) continue;
            var mask = new DrawMask { Step = draw.Step, Level = draw.Level, Hidden = draw.IsHidden };
            var at = place;
            if (draw.Clip >= 0) {
                mask.Clip = clips[draw.Clip].Area;
                if (clips[draw.Clip].IsTurned) at = place * clips[draw.Clip].Space;
            }
            if (queue != null) queue.Add(mesh, at, draw.Material, d, draw.Values, 1, mask);
            else Draw(list!, at, draw.Material, d, draw.Values, mask);
        }
    }

    void Draw(CommandList list, in Matrix4 place, Material material, int part, ShaderValues? values, in DrawMask mask) {
        var passes = material.Shader.File.Passes;
        for (int pass = 0; pass < passes.Count; pass++)
            if (passes[pass].Tag == "Forward" && material.IsPassOn(passes[pass].Name)) list.Draw(mesh, place, material, part, pass, values, mask);
    }
}
