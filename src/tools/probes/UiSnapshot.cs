/*
 * Holds a copy of how images look at one moment, in plain fields that the probe's serializer
 * writes out as JSON. RodavadEzovUiStateProbe makes one snapshot and adds an ImageState for each
 * image it picks; the constructor of that reads everything at once, with the shader values and the
 * masks above it. Only numbers, flags and names are kept, no engine objects. Since field names
 * become the keys of the file, renaming one changes what readers of the file find.
 */
using System.Numerics;
using Engine;
using Engine.Graphics;
using Engine.Maths;
using Engine.Scenes;
using Engine.UI;

namespace Client.Tools;

/// <summary>What panels show at a moment. The names are those of the file.</summary>
sealed class UiSnapshot {
    public int width, height;
    public string scene = "";
    public List<ImageState> images = [];

    /// <summary>
    /// These small structs turn engine types into fields with fixed names. One that is never filled
    /// is written as zeros, so zeros can also mean that there was nothing to read.
    /// </summary>
    public struct Numbers2(Vector2 v) { public float x = v.X, y = v.Y; }
    public struct Numbers3(Vector3 v) { public float x = v.X, y = v.Y, z = v.Z; }
    public struct Numbers4(Vector4 v) { public float x = v.X, y = v.Y, z = v.Z, w = v.W; }
    public struct Tint(Colour c) { public float r = c.R, g = c.G, b = c.B, a = c.A; }
    public struct Area(Rect r) { public float x = r.X, y = r.Y, width = r.Width, height = r.Height; }

    /// <summary>A value of a shader.</summary>
    public sealed class PropertyState {
        /// <summary>
        /// The kind tells which fields count: texture, width and height for a texture, vector for a
        /// colour or vector, value for the rest. The others keep their defaults.
        /// </summary>
        public string name = "", kind = "", texture = "";
        public float value;
        public Numbers4 vector;
        public int width, height;
    }

    /// <summary>What cuts an image.</summary>
    public sealed class MaskState {
        public string path = "", shader = "", material = "", graphicType = "";
        /// <summary>
        /// A parentId of 0 stands for a mask without a parent.
        /// </summary>
        public int id, parentId;
        public bool enabled, showGraphic;
        public Tint color;
        public Numbers3[] worldCorners = [];
    }

    /// <summary>An image with all that decides how it looks.</summary>
    public sealed class ImageState {
        public string path, sprite, overrideSprite, texture, material, shader, renderingMaterial, renderingShader, type;
        public bool enabled, active, maskable, hasMask, hasRectMask;
        public float fill;
        public Tint color;
        public Area rect, spriteRect;
        public Numbers3 position, scale;
        public Numbers4 outerUv;
        public bool rendererCulled, rectClipping, packed;
        public int textureWidth, textureHeight, id, parentId, siblingIndex;
        public List<PropertyState> properties = [];
        public List<MaskState> masks = [];
        public List<Numbers3> vertices = [];
        public List<Numbers2> uvs = [];

        public ImageState(Image image, string path) {
            var place = image.Transform;
            // The override wins over the image's own sprite where there is one. Below, spriteRect
            // comes from the own sprite, but outerUv and packed from the one shown, so with an
            // override they describe different sprites.
            var (own, shown, drawn) = (image.Sprite, image.OverrideSprite ?? image.Sprite, image.DrawnMaterial);
            (this.path, sprite, overrideSprite, texture) = (path, NameOf(own), NameOf(image.OverrideSprite), NameOf(image.MainTexture));
            (material, shader, renderingMaterial, renderingShader) = (NameOf(image.Material), ShaderOf(image.Material), NameOf(drawn), ShaderOf(drawn));
            (type, enabled, active, maskable) = (image.Kind.ToString(), image.Enabled, image.SceneObject.ActiveInTree, image.Maskable);
            (hasMask, hasRectMask) = (image.SceneObject.GetAbove<Mask>() != null, image.SceneObject.GetAbove<RectMask>() != null);
            (fill, color, rect) = (image.FillAmount, new(image.Colour), new(image.Rect.Area));
            if (own.Alive()) spriteRect = new(own.Area);
            (position, scale) = (new(place.Position), new(place.WorldScale));
            if (shown.Alive()) (outerUv, packed) = (new(shown.OuterUV), shown.AtlasName.Length > 0);
            (rendererCulled, rectClipping) = (image.IsCulled, image.ClippedBy != null);
            (textureWidth, textureHeight) = (image.MainTexture?.Width ?? 0, image.MainTexture?.Height ?? 0);
            (id, parentId, siblingIndex) = (image.SceneObject.Id, place.Parent?.SceneObject.Id ?? 0, place.SiblingIndex);
            // The values come from the material that is drawn, not from the one set on the image;
            // the two are named separately above.
            ReadValues(drawn);
            foreach (var mask in image.SceneObject.GetAllAbove<Mask>(true)) masks.Add(Read(mask));
            // Both lists grow together, so entry i of uvs belongs to entry i of vertices.
            foreach (var vertex in image.Mesh.Vertices) {
                vertices.Add(new(vertex.Position));
                uvs.Add(new(new(vertex.UV0.X, vertex.UV0.Y)));
            }
        }

        void ReadValues(Material? look) {
            if (look is not { HasShader: true }) return;
            foreach (var known in look.Shader.KnownValues) {
                var state = new PropertyState { name = known.Name, kind = KindOf(known) };
                // Each kind has its own getter. Int has none here and is read as a float, like all
                // that KindOf calls Float.
                if (known.Kind == ValueKind.Texture) {
                    // A texture that isn't set is written as "<null>" with size 0 by 0, which
                    // tells it from the empty text that other kinds leave in this field.
                    var found = look.GetTexture(known.Name);
                    (state.texture, state.width, state.height) = (found?.Name ?? "<null>", found?.Width ?? 0, found?.Height ?? 0);
                } else if (state.kind is "Color" or "Vector") state.vector = new(look.GetVector(known.Name));
                else state.value = look.GetFloat(known.Name);
                properties.Add(state);
            }
            // These two are asked for by name, whether or not the shader lists them, and their own
            // kind sets them apart from the listed values.
            foreach (string name in (string[])["_ClipRect", "_TextureSampleAdd"])
                if (look.Has(name)) properties.Add(new() { name = name, kind = "runtimeVector", vector = new(look.GetVector(name)) });
        }

        static MaskState Read(Mask mask) {
            // The corners start as four zeros and stay so if the mask's transform is no UIRect;
            // the file then still has four entries. Without a graphic, the texts about it are
            // empty and the colour is zero.
            var (graphic, corners) = (mask.SceneObject.Get<Graphic>(), new Vector3[4]);
            (mask.Transform as UIRect)?.GetCorners(corners);
            return new() {
                path = RodavadEzovUiStateProbe.ObjectPath(mask.Transform), id = mask.SceneObject.Id,
                parentId = mask.Transform.Parent?.SceneObject.Id ?? 0, enabled = mask.Enabled, showGraphic = mask.ShowGraphic,
                worldCorners = [.. corners.Select(static corner => new Numbers3(corner))],
                graphicType = graphic?.GetType().Name ?? "", color = graphic == null ? default : new(graphic.Colour),
                material = NameOf(graphic?.DrawnMaterial), shader = ShaderOf(graphic?.DrawnMaterial)
            };
        }
    }

    /// <summary>
    /// ReadValues compares these words to choose a getter, so "Color" and "Vector" must be the same
    /// in both places.
    /// </summary>
    static string KindOf(KnownValue value) => value.Kind switch {
        ValueKind.Colour => "Color",
        ValueKind.Vector => "Vector",
        ValueKind.Texture => "Texture",
        ValueKind.Int => "Int",
        _ => "Float"
    };

    /// <summary>
    /// An object that is missing gives an empty text, so callers can pass null.
    /// </summary>
    static string NameOf(EngineObject? thing) => thing.Alive() ? thing.Name : "";
    static string ShaderOf(Material? look) => look is { HasShader: true } ? look.Shader.Name : "";
}
