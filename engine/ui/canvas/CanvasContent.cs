using System.Runtime.CompilerServices;
using System.Runtime.InteropServices;
using Engine.Graphics;
using Engine.Scenes;

namespace Engine.UI;

/// <summary>
/// What one canvas shows: the vertices of all graphics below it, gathered into few draws. Where only some graphics have come, gone, changed
/// or moved, these are replaced in place; otherwise nothing happens.
/// </summary>
sealed unsafe partial class CanvasContent(Canvas canvas) {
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

        /// <summary>The same thing, cut in the same way; it may be fainter.</summary>
        public readonly bool IsSame(in Item other) =>
            Graphic == other.Graphic && Child == other.Child && Step == other.Step && Level == other.Level && Mask == other.Mask && Clip == other.Clip;
    }

    /// <summary>Where the corners and indices of an item lie, and the box that it may fill without getting in the way of others.</summary>
    struct Spot {
        public Vector4 Box;                             // left, lower, and the other two edges with their sign turned
        public int FirstDraw, LastDraw;                 // -1: shows nothing
        public int Vertex, Vertices, Index, Indices;
        public bool IsChanged, IsEmpty;                 // IsEmpty: it has its place in a draw, and shows nothing there now
    }

    const int DeepestMask = 255;
    const int Few = 4;                                  // so many graphics are replaced in place however small the canvas is

    List<Item> items = [];
    readonly List<Graphic> changed = [], moving = [];   // moving: texts that are put on whole pixels when they stand still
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
    bool isOld = true, wasMoving;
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

    /// <summary>Draws that show something.</summary>
    public int DrawCount {
        get {
            int count = 0;
            for (int d = 0; d < drawCount; d++) if (draws[d].Users > 0) count++;
            return count;
        }
    }

    /// <summary>Its mesh, its material or its tint is another one.</summary>
    public void Mark(Graphic graphic) {
        if (isOld) return;
        int known = IndexOf(graphic, items);
        if (known >= 0) Change(known); else if (!treeIsOld) isOld = true;
    }

    /// <summary>Brings everything up to date, after all meshes were filled.</summary>
    public void Follow() {
        FollowTree();
        foreach (var child in children) child.Content.Follow();
        wasMoving = moving.Count > 0;
        if (isOld || screenSeen != ScreenVersion || !FollowChanges()) Gather();
    }

    public void Release() => mesh.DestroyNow();

    // ---- what has changed or moved ----

    void Change(int item) {
        ref readonly var one = ref CollectionsMarshal.AsSpan(items)[item];
        if (one.Step is MaskStep.Raise or MaskStep.Lower) { isOld = true; return; }
        if (spots[item].IsChanged) return;
        spots[item].IsChanged = true;
        changed.Add(one.Graphic!);
    }

    /// <summary>Replaces the graphics that have changed or moved; false when everything must be gathered anew.</summary>
    bool FollowChanges() {
        var own = Pose.Fresh(canvas.Transform.Pose);
        if (writesSeen == Pose.Writes && changed.Count + moving.Count == 0) return true;
        var toCanvas = own->World.Inverse;
        if (writesSeen != Pose.Writes && !FindMoved(own->Version != canvasVersion, toCanvas)) return false;
        (writesSeen, canvasVersion) = (Pose.Writes, own->Version);
        foreach (var text in moving) if (IndexOf(text, items) is >= 0 and var i) Change(i);
        if (isOld) return false;
        if (changed.Count == 0) return true;
        if (changed.Count > Math.Max(Few, items.Count / 8)) return false;              // then gathering takes less

        moving.Clear();
        var (pixels, start) = PixelRows();
        foreach (var graphic in changed) {
            int i = IndexOf(graphic, items);
            if (i < 0 || !spots[i].IsChanged) continue;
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
        var graphic = item.Graphic!;
        var shown = graphic.FilledMesh;
        var pose = Pose.Fresh(item.Pose);
        var now = item with { Version = pose->Version, Place = toCanvas * pose->World };
        bool isMoving = graphic is Label && item.Alpha > 0 && IsMoving(item.Place, now.Place), isShown = Shows(now, out var box);
        if (isShown && spot.FirstDraw < 0) {
            if (!Insert(number, Edges(box))) return false;
        } else if (spot.FirstDraw >= 0 && spot.Indices == 0) return false;             // its parts are in several places
        else if (isShown) {
            if (shown.Parts.Count > 1) return false;
            if (shown.Vertices.Count > spot.Vertices || shown.Triangles.Count > spot.Indices) {
                graphic.Room = (shown.Vertices.Count * 3 / 2, shown.Triangles.Count * 3 / 2);
                return false;
            }
            var part = shown.Parts[0];
            var texture = part.IsOwn ? graphic.MainTexture : part.Texture;
            var material = part.Material.Alive() ? part.Material : graphic.DrawnMaterial;
            if (!draws[spot.FirstDraw].Fits(texture, material, item.Step, item.Mask, item.Clip)) return false;
            var edges = Edges(box);
            if (Vector4.Min(edges, spot.Box) != spot.Box) {
                if (!FindGap(number, edges).Has(spot)) return false;
                spot.Box = edges;
            }
        }
        item = now;
        if (isMoving) moving.Add(graphic);
        if (spot.FirstDraw < 0) return true;
        if (spot.IsEmpty == isShown) draws[spot.FirstDraw].Users += isShown ? 1 : -1;
        spot.IsEmpty = !isShown;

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

    // A text that has just come moves, if others do: they scroll.
    bool IsMoving(in Matrix4 then, in Matrix4 now) => then.C3.W == 0 ? wasMoving : !Near(then, now);

    /// <summary>Where triangles may stand: from an index of one draw to an index of another one.</summary>
    struct Gap {
        public int FirstDraw, FirstIndex, LastDraw, LastIndex;

        public readonly bool Has(in Spot spot) => (spot.FirstDraw, spot.Index).CompareTo((FirstDraw, FirstIndex)) >= 0
            && (spot.FirstDraw, spot.Index + spot.Indices).CompareTo((LastDraw, LastIndex)) <= 0;
    }

    // For a graphic of this box: over all earlier ones that it meets, and under all later ones.
    Gap FindGap(int number, Vector4 box) {
        var gap = new Gap { LastDraw = drawCount - 1, LastIndex = int.MaxValue };
        for (int i = 0; i < items.Count; i++) {
            ref readonly var other = ref spots[i];
            if (other.FirstDraw < 0 || i == number || !(box.X < -other.Box.Z && box.Y < -other.Box.W && other.Box.X < -box.Z && other.Box.Y < -box.W)) continue;
            bool isKnown = other.Indices > 0;           // else nobody knows where in their draws its triangles stand
            int draw = i < number ? other.LastDraw : other.FirstDraw;
            int index = i < number ? isKnown ? other.Index + other.Indices : int.MaxValue : isKnown ? other.Index : -1;
            if (i < number) { if ((draw, index).CompareTo((gap.FirstDraw, gap.FirstIndex)) > 0) (gap.FirstDraw, gap.FirstIndex) = (draw, index); }
            else if ((draw, index).CompareTo((gap.LastDraw, gap.LastIndex)) < 0) (gap.LastDraw, gap.LastIndex) = (draw, index);
        }
        return gap;
    }

    // Makes room in the mesh for a graphic that has none yet. False when there is no draw for it, or no free memory.
    bool Insert(int number, Vector4 box) {
        ref readonly var item = ref CollectionsMarshal.AsSpan(items)[number];
        var graphic = item.Graphic!;
        var shown = graphic.FilledMesh;
        int corners = Math.Max(shown.Vertices.Count, graphic.Room.Vertices), count = Math.Max(shown.Triangles.Count, graphic.Room.Indices);
        if (shown.Parts.Count > 1 || vertexCount + corners > mesh.VertexCount) return false;
        var part = shown.Parts[0];
        var texture = part.IsOwn ? graphic.MainTexture : part.Texture;
        var material = part.Material.Alive() ? part.Material : graphic.DrawnMaterial;
        var gap = FindGap(number, box);
        for (int d = gap.FirstDraw; d <= gap.LastDraw; d++) {
            var draw = draws[d];
            int at = d == gap.LastDraw ? Math.Min(gap.LastIndex, draw.Length) : draw.Length;
            if (!draw.Fits(texture, material, item.Step, item.Mask, item.Clip)) continue;
            if (at < (d == gap.FirstDraw ? gap.FirstIndex : 0) || draw.Length + count > mesh.IndicesOf(d).Length) continue;
            indices.Clear();
            AddTriangles(indices, default, vertexCount, count);
            if (at < draw.Length) {                     // those after it make room
                indices.AddRange(mesh.IndicesOf(d)[at..draw.Length]);
                for (int i = 0; i < items.Count; i++) if (spots[i].FirstDraw == d && spots[i].Indices > 0 && spots[i].Index >= at) spots[i].Index += count;
            }
            mesh.ReplaceIndices(d, at, CollectionsMarshal.AsSpan(indices));
            spots[number] = new() {
                Box = box, FirstDraw = d, LastDraw = d, Vertex = vertexCount, Vertices = corners, Index = at, Indices = count, IsChanged = true,
            };
            vertexCount += corners;
            draw.Length += count;
            draw.Users++;
            return true;
        }
        return false;
    }

    static Vector4 Edges(in Bounds box) {
        Vector3 min = box.Min, max = box.Max;
        return new(min.X, min.Y, -max.X, -max.Y);
    }

    // ---- the draws ----

    void Gather() {
        isOld = false;
        screenSeen = ScreenVersion;
        Gathered++;
        changed.Clear();
        moving.Clear();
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
                var between = NextDraw();
                (between.Child, between.Users, barrier) = (item.Child, 1, drawCount);
                spot = new() { Box = new(float.NegativeInfinity), FirstDraw = drawCount - 1, LastDraw = drawCount - 1 };          // meets everything
                continue;
            }
            var pose = Pose.Fresh(item.Pose);
            var placeBefore = item.Place;
            (item.Version, item.Place) = (pose->Version, toCanvas * pose->World);
            var graphic = item.Graphic!;
            bool isMoving = graphic is Label && item.Alpha > 0 && IsMoving(placeBefore, item.Place);
            if (isMoving) moving.Add(graphic);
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
                draw.Users++;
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

    // With some room for what comes later.
    void FillMesh() {
        int room = vertexCount == 0 ? 0 : vertexCount + vertexCount / 8 + 64;
        Reserve(room);
        if (room > 0) positions.AsSpan(vertexCount..room).Fill(positions[0]);
        mesh.Set<Vector3>(VertexData.Position, positions.AsSpan(0, room));
        mesh.Set<Colour32>(VertexData.Colour, colours.AsSpan(0, room));
        mesh.Set<Vector4>(VertexData.Uv0, uv0.AsSpan(0, room));
        mesh.Set<Vector4>(VertexData.Uv1, uv1.AsSpan(0, room));
        for (int d = 0; d < drawCount; d++) {
            var triangles = draws[d].Triangles;
            draws[d].Length = triangles.Count;
            if (draws[d].Child == null) AddTriangles(triangles, default, 0, triangles.Count / 24 * 3 + 96);
        }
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
            if (draw.Users == 0) continue;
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
