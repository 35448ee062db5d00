/*
 * Turns a content node into a mesh, which Import then hands to MeshFile as bytes. Read takes one
 * of two ways: Lists copies vertices and triangles as given, while Shapes lets a ShapeBuilder add
 * one solid after another and works out the bone weights itself. Both get their bones from Bones,
 * as inverted poses in the space of the mesh. Input is checked where it is read, and a fault is
 * thrown from the node that caused it, so the message can point there.
 */
namespace Engine.Graphics;

/// <summary>Makes meshes out of lists of vertices or of shapes, for the content builder. Faults are thrown as <see cref="ContentException"/>.</summary>
internal static class MeshImporter {
    internal static readonly string[] ListNames = ["positions", "normals", "uv", "uv1", "colours", "triangles", "skin", "light"];
    internal static readonly string[] ShapesNames = ["shapes", "skin", "light"];
    internal static readonly string[] ShapeNames = [
        "shape", "size", "position", "rotation", "part", "colour", "foot", "bone", "beside", "holds", "hangs",
        "squares", "sides", "bevel", "taper", "uneven", "flat", "open"
    ];
    internal static readonly string[] SkinNames = ["bones", "weights"], BoneNames = ["name", "position", "rotation"];

    public static byte[] Import(ContentNode file) => MeshFile.Write(Read(file));

    public static Mesh Read(ContentNode file) => Read(file, out _);

    /// <summary>With "light" the mesh can have stored light: so many pixels for each metre of it.</summary>
    public static Mesh Read(ContentNode file, out LightCharts? charts) {
        // A node with "shapes" goes to Shapes whatever else it has; each way then states with
        // Allow which names belong to it.
        var mesh = file.Get("shapes") != null ? Shapes(file) : Lists(file);
        charts = null;
        if (file.Get("light") is not { } light) return mesh;
        // Written as a negated pattern so that NaN, which fails every comparison, is refused as
        // well.
        if (!(light.Number is > 0 and <= 32)) throw light.Fault("expected up to 32 pixels of stored light for a metre");
        if (mesh.Skin != null) throw light.Fault("what moves has no stored light");
        // The charts are made even when Import drops them, so a mesh that can't have stored light
        // already fails in the build, with the fault placed at "light".
        try { charts = new(mesh, light.Number); } catch (InvalidDataException e) { throw light.Fault(e.Message); }
        return mesh;
    }

    static Mesh Lists(ContentNode file) {
        file.Allow(ListNames);
        var positions = Vectors(file, "positions", 3) ?? throw file.Fault("expected \"positions\" with \"triangles\", or \"shapes\"");
        var mesh = new Mesh();
        mesh.SetNarrow(VertexData.Position, positions, 3);
        ReadOnlySpan<(string, VertexData, int)> others = [("normals", VertexData.Normal, 3), ("uv", VertexData.Uv0, 2), ("uv1", VertexData.Uv1, 2)];
        foreach (var (name, kind, width) in others)
            if (Vectors(file, name, width) is { } values) {
                if (values.Length != positions.Length) throw file.Get(name)!.Fault($"{values.Length} entries for {positions.Length} positions");
                mesh.SetNarrow(kind, values, width);
            }
        if (file.Get("colours") is { } colours) {
            if (colours.List.Count != positions.Length) throw colours.Fault($"{colours.List.Count} entries for {positions.Length} positions");
            mesh.Set<Colour32>(VertexData.Colour, [.. colours.List.Select(static c => (Colour32)c.Colour)]);
        }
        var triangles = file.Get("triangles") ?? throw file.Fault("expected \"triangles\": a list for each part");
        // A flat list such as [0, 1, 2] is a single part, while [[0, 1, 2], [2, 1, 3]] has two.
        // The first entry alone decides. An empty list gives no parts.
        bool onePart = triangles.List.Count > 0 && !triangles.List[0].IsList;
        var parts = onePart ? [triangles] : triangles.List;
        for (int p = 0; p < parts.Count; p++) {
            var indices = new int[parts[p].List.Count];
            for (int i = 0; i < indices.Length; i++) {
                indices[i] = parts[p].List[i].Int;
                if ((uint)indices[i] >= (uint)positions.Length)
                    throw parts[p].List[i].Fault($"there is no vertex {indices[i]}: there are {positions.Length}, counted from 0");
            }
            if (indices.Length % 3 != 0) throw parts[p].Fault($"{indices.Length} numbers: a triangle has three");
            mesh.SetIndices(indices, p);
        }
        // Missing normals are computed only now, when positions and triangles are set, and before
        // the tangents, so that normals are there in either case. Tangents are made only for a
        // mesh with "uv".
        if (file.Get("normals") == null) mesh.ComputeNormals();
        if (file.Get("uv") != null) mesh.ComputeTangents();
        if (file.Get("skin") is { } skin) mesh.Skin = Skinned(skin, positions.Length);
        return mesh;
    }

    // The bones of a shape, and how much of its front goes with the one that holds it; of all else half does.
    readonly record struct Pull(byte Moves, byte Beside, byte Holds, float Front);

    /// <summary>
    /// Used for the messages about an unknown or missing shape; the switch in Shapes decides what
    /// is really built, so a new shape needs an entry in both.
    /// </summary>
    internal static readonly string[] Kinds = ["Box", "Roof", "Sphere", "Cylinder", "Cone", "Quad", "Grid"];

    static Mesh Shapes(ContentNode file) {
        file.Allow(ShapesNames);
        var bones = file.Get("skin") is { } skin ? Bones(skin) : ([], []);
        var builder = new ShapeBuilder();
        // One entry for each vertex of the builder, in the same order; the weights below are
        // matched to the positions by index alone.
        var bonesOf = new List<(Pull By, float Held)>();
        // The pull of the shape before this one in the list, which the upper half of a hanging
        // shape follows. For the first shape it is all zero: bone 0, and nothing held at the
        // front.
        Pull above = default;
        foreach (var shape in file.Get("shapes")!.List) {
            shape.Allow(ShapeNames);
            var turn = shape.Get("rotation")?.Vector3 ?? default;
            builder.Place = Matrix4.Pose(shape.Get("position")?.Vector3 ?? default, Quaternion.Euler(turn.X, turn.Y, turn.Z), Vector3.One);
            builder.Part = shape.Get("part")?.Int ?? 0;
            // The default 0 lies within the range, so a fault here means that "part" was given and
            // the node can't be null. The checks of "sides", "squares" and "hangs" rest on the
            // same reasoning.
            if (builder.Part is < 0 or > 255) throw shape.Get("part")!.Fault("expected a part from 0 to 255");
            builder.Colour = shape.Get("colour")?.Colour ?? Colour.White;
            // One shape with a colour is enough to set this for the whole mesh; shapes without one
            // are then white.
            builder.HasColours |= shape.Get("colour") != null;
            var kind = shape.Get("shape") ?? throw shape.Fault($"expected a \"shape\": {string.Join(", ", Kinds)}");
            // Taken before the shape is built, so that Finish knows where its vertices begin.
            int first = builder.VertexCount, sides = shape.Get("sides")?.Int ?? 32;
            if (sides is < 3 or > 256) throw shape.Get("sides")!.Fault("expected 3 to 256 sides");
            bool isOpen = shape.Get("open")?.Bool ?? false;
            var size = Size(shape.Get("size"), kind.Text is "Quad" or "Grid");
            switch (kind.Text) {
                case "Box": builder.Box(size, shape.Get("bevel")?.Number ?? 0); break;
                case "Roof": builder.Roof(size); break;
                // Half as many rings as sides, but at least 3: 32 sides give 16, and 4 sides give
                // 3 instead of 2.
                case "Sphere": builder.Sphere(size, sides, Math.Max(3, sides / 2)); break;
                case "Cylinder": builder.Tube(size, 1, sides, isOpen); break;
                case "Cone": builder.Tube(size, 0, sides, isOpen); break;
                case "Quad": builder.Quad(new(size.X, size.Y)); break;
                case "Grid":
                    var squares = shape.Get("squares")?.Numbers(2) ?? [10, 10];
                    if (squares[0] is < 1 or > 2048 || squares[1] is < 1 or > 2048) throw shape.Get("squares")!.Fault("expected 1 to 2048 squares each way");
                    builder.Grid(new(size.X, size.Y), (int)squares[0], (int)squares[1]);
                    break;
                default: throw kind.Fault($"expected {string.Join(", ", Kinds)}");
            }
            builder.Finish(first, shape.Get("taper")?.Number ?? 1, shape.Get("uneven")?.Number ?? 0,
                shape.Get("foot")?.Colour, shape.Get("flat")?.Bool ?? false);
            byte bone = Bone(shape.Get("bone"), 0);
            var hangs = shape.Get("hangs");
            // Without "beside" or "holds" the shape's own bone stands in for them, which the
            // weights below recognise as nothing to share.
            var own = new Pull(bone, Bone(shape.Get("beside"), bone), Bone(shape.Get("holds"), bone), hangs?.Number ?? 0.5f);
            if (own.Front is not (>= 0 and <= 1)) throw hangs!.Fault("expected how much of its front is held, from 0 to 1");
            // Runs until the list has caught up with the builder, and so covers just the vertices
            // this shape has added. It must come after Finish and before the next shape.
            while (bonesOf.Count < builder.VertexCount) {
                var at = hangs == null ? default : builder.Within(bonesOf.Count);
                var by = at.Y > 0 ? above : own;
                // 1 straight ahead along Z, 0 at the back, 0.5 at the sides and on the axis, where
                // the lower limit prevents a division by zero. With "hangs" at 0.8, the held share
                // is 0.8 in front, 0.65 at the sides and 0.5 at the back. Without "hangs" it comes
                // out as 0.5 everywhere.
                float front = 0.5f + at.Z / Math.Max(1e-6f, 2 * new Vector2(at.X, at.Z).Length());
                bonesOf.Add((by, Calc.Lerp(0.5f, by.Front, front)));
            }
            above = own;
        }
        var mesh = builder.ToMesh();
        mesh.ComputeTangents();
        if (bones.Item1.Length > 0) {
            var (indices, weights, places) = (new byte[bonesOf.Count * 4], new float[bonesOf.Count * 4], mesh.Positions);
            for (int v = 0; v < bonesOf.Count; v++) {
                var ((moves, beside, holds, _), held) = bonesOf[v];
                (indices[v * 4], indices[v * 4 + 1], indices[v * 4 + 2]) = (moves, beside, holds);
                // What is held goes to the third bone first, and the first two share the rest by
                // how far the vertex lies between them. With across 0.25 and held 0.5, the weights
                // are 0.375, 0.125 and 0.5; they add up to 1 in every case. The fourth stays 0.
                if (moves == holds) held = 0;
                float across = moves == beside ? 0 : Across(places[v], bones.Item2[moves], bones.Item2[beside]);
                (weights[v * 4], weights[v * 4 + 1], weights[v * 4 + 2]) = ((1 - across) * (1 - held), across * (1 - held), held);
            }
            mesh.Skin = new(bones.Item1, bones.Item2, indices, weights);
        }
        return mesh;

        // Without a "skin" the list of names is empty, so naming any bone is a fault, while
        // leaving it out gives the usual one. The cast fits because Bones admits at most 256.
        byte Bone(ContentNode? name, byte usual) => name == null ? usual : Array.IndexOf(bones.Item1, name.Text) is >= 0 and var found
            ? (byte)found
            : throw name.Fault($"there is no bone \"{name.Text}\" in \"skin\"");
    }

    // How far a place lies on the way from one bone to another, from 0 to 1. Both are given as the mesh sees them.
    static float Across(Vector3 place, in Matrix4 from, in Matrix4 to) {
        // The matrices lead from the mesh to the bone, so their inverses give back where the bones
        // stand. The place is then projected onto the line between them: with bones at height 0
        // and 2, a vertex at height 0.5 gives 0.25. Two bones in one spot give 0.
        Vector3 start = from.Inverse.Point(default), way = to.Inverse.Point(default) - start;
        return Math.Clamp(Vector3.Dot(place - start, way) / Math.Max(1e-6f, way.LengthSquared()), 0, 1);
    }

    // One number means the same in all directions.
    static Vector3 Size(ContentNode? size, bool isFlat) {
        if (size == null) return Vector3.One;
        if (size.IsNumber) return new(size.Number);
        // Flat shapes may leave out the depth, which then becomes 1.
        if (isFlat && size.List.Count == 2) { var n = size.Numbers(2); return new(n[0], n[1], 1); }
        return size.Vector3;
    }

    static Skin Skinned(ContentNode skin, int vertices) {
        var (names, matrices) = Bones(skin);
        var given = skin.Get("weights") ?? throw skin.Fault("expected \"weights\": pairs of bone and weight for each vertex");
        if (given.List.Count != vertices) throw given.Fault($"{given.List.Count} entries for {vertices} positions");
        var (bones, weights) = (new byte[vertices * 4], new float[vertices * 4]);
        for (int v = 0; v < vertices; v++) {
            var pairs = given.List[v].List;
            if (pairs.Count is 0 or > 8 || pairs.Count % 2 != 0) throw given.List[v].Fault("expected one to four pairs of bone and weight");
            for (int i = 0; i < pairs.Count; i += 2) {
                // A bone can be given by name or by number. An unknown name yields -1, which the
                // cast to uint below turns into a number too large, just like a negative one.
                int bone = pairs[i].IsText ? Array.IndexOf(names, pairs[i].Text) : pairs[i].Int;
                // The pair at i goes to slot i / 2 of its vertex. Slots without a pair keep bone 0
                // with weight 0, and the weights are passed on as given, without being scaled to a
                // sum of 1.
                if ((uint)bone >= (uint)names.Length) throw pairs[i].Fault($"there is no such bone: there are {names.Length}");
                (bones[v * 4 + i / 2], weights[v * 4 + i / 2]) = ((byte)bone, pairs[i + 1].Number);
            }
        }
        return new(names, matrices, bones, weights);
    }

    static (string[], Matrix4[]) Bones(ContentNode skin) {
        skin.Allow(SkinNames);
        var bones = (skin.Get("bones") ?? throw skin.Fault("expected \"bones\"")).List;
        // Bone numbers are stored in one byte, hence the limit; MeshFile refuses more when
        // reading, too.
        if (bones.Count is 0 or > 256) throw skin.Fault("a skin has 1 to 256 bones");
        var (names, matrices) = (new string[bones.Count], new Matrix4[bones.Count]);
        for (int i = 0; i < bones.Count; i++) {
            bones[i].Allow(BoneNames);
            names[i] = (bones[i].Get("name") ?? throw bones[i].Fault("a bone needs a \"name\"")).Text;
            var turn = bones[i].Get("rotation")?.Vector3 ?? default;
            // Inverted, because a skin needs the way from the mesh to the bone: a bone at height 2
            // moves a vertex down by 2. Bones name no parent here, so each position is relative to
            // the mesh itself.
            matrices[i] = Matrix4.Pose(bones[i].Get("position")?.Vector3 ?? default, Quaternion.Euler(turn.X, turn.Y, turn.Z), Vector3.One).Inverse;
        }
        return (names, matrices);
    }

    static Vector4[]? Vectors(ContentNode file, string name, int width) {
        // Null means that the list is missing, which callers treat differently from an empty one.
        // With a width of 2, the third number becomes 0.
        if (file.Get(name) is not { } list) return null;
        var all = new Vector4[list.List.Count];
        for (int i = 0; i < all.Length; i++) {
            var n = list.List[i].Numbers(width);
            all[i] = new(n[0], n[1], width > 2 ? n[2] : 0, 0);
        }
        return all;
    }
}
