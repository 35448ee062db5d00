/*
 * Writes JSON schemas for the content files: one small file for each kind, which only points into
 * content.json, where all definitions stand together. The Add methods fill the shared definitions,
 * and Write puts them out at the end. Forms with fixed names go through Fields, which compares
 * them with the names the importers allow, while the forms of classes come from their stored
 * members through Choice, Record and FormOf. A JSON node can have only one parent, so a form that
 * is used twice must be cloned or built anew.
 */
using System.Reflection;
using System.Text.Encodings.Web;
using System.Text.Json;
using System.Text.Json.Nodes;
using Client.UI;
using Engine;
using Engine.Assets;
using Engine.Effects;
using Engine.Graphics;
using Engine.Maths;
using Engine.Motion;
using Engine.Scenes;
using Engine.Sounds;
using Engine.UI;

namespace Builder;

/// <summary>The forms of content files as JSON schemas: what the builder checks, for editors that offer and mark it while one writes.</summary>
sealed class ContentSchemas {
    readonly CodeSummaries summaries;
    /// <summary>
    /// What Ref points to, by name. Record and HeirOf also look here to see whether a class has
    /// been described already, which keeps classes that hold each other from going round forever.
    /// </summary>
    readonly JsonObject definitions = [];

    /// <summary>
    /// Each kind needs a definition of exactly this name, since Write makes a file for each that
    /// refers to it.
    /// </summary>
    internal static readonly string[] Kinds = [.. ContentEndings.All, "asset"];

    ContentSchemas(CodeSummaries summaries) => this.summaries = summaries;

    public static void Write(string target, CodeSummaries summaries) {
        // The order of these calls is free where they refer to each other: Ref only writes down a
        // name, and nothing is looked up until an editor reads the finished file.
        var schemas = new ContentSchemas(summaries);
        schemas.AddObjects();
        schemas.AddMeshes();
        schemas.AddSounds();
        schemas.AddPeople();
        schemas.AddGrounds();
        schemas.AddPictures();
        schemas.AddMaps();
        schemas.AddPanels();
        schemas.AddOthers();
        var options = new JsonSerializerOptions { Encoder = JavaScriptEncoder.UnsafeRelaxedJsonEscaping };
        foreach (string kind in (string[])Kinds) {
            // For "scene" this gives scene.schema.json, with a reference to
            // content.json#/definitions/scene. Both files must lie in the same folder, as the
            // reference is relative.
            var file = new JsonObject {
                ["$schema"] = "http://json-schema.org/draft-07/schema#", ["allowComments"] = true, ["allowTrailingCommas"] = true,
                ["$ref"] = $"content.json#/definitions/{kind}"
            };
            File.WriteAllText(Path.Combine(target, kind + ".schema.json"), file.ToJsonString(options));
        }
        // Here the definitions get their parent, so this can be done only once for each instance.
        var all = new JsonObject { ["$schema"] = "http://json-schema.org/draft-07/schema#", ["definitions"] = schemas.definitions };
        File.WriteAllText(Path.Combine(target, "content.json"), all.ToJsonString(options));
    }

    // ---- objects and data assets: the stored members of the classes ----

    void AddObjects() {
        // Children refer to "object" by name, which lets objects nest to any depth without the
        // schema growing.
        definitions["object"] = Fields(ObjectPlan.Names, new() {
            ["id"] = Text("Others of this file name it \"#id\""), ["name"] = Text(), ["layer"] = Text(), ["tag"] = Text(), ["active"] = Bool(),
            ["position"] = Numbers(3), ["rotation"] = Numbers(3, "Degrees about x, y and z"), ["scale"] = Numbers(3),
            ["components"] = List(Choice(typeof(Component), "enabled")), ["children"] = List(Ref("object"))
        });
        definitions["scene"] = Fields(["objects"], new() { ["objects"] = List(Ref("object")) }, "objects");
        // Any other file may hold anything, unless it names a class.
        var asset = Choice(typeof(Asset));
        // Without "required" a file that has no "type" passes, since each condition in "allOf"
        // asks for it. A file that has one must still name a known class, because the list of
        // names stays.
        asset.Remove("required");
        definitions["asset"] = asset;
    }

    /// <summary>An object whose "type" names a class.</summary>
    JsonObject Choice(Type baseClass, params string[] more) {
        // Sorted by ordinal value, so that the order of the classes doesn't depend on how they
        // were found or on the language of the machine.
        var all = StoredType.ClassNamesOf(baseClass).Distinct().Order(StringComparer.Ordinal).Select(n => StoredType.FindClass(n, baseClass)!).ToList();
        // One condition for each class: if "type" is its name, its record holds. The condition
        // must require "type" as well, because "properties" alone is also true for an object
        // without it, and then the records of all classes would apply at once.
        return new() {
            ["type"] = "object", ["required"] = new JsonArray("type"),
            ["properties"] = new JsonObject { ["type"] = new JsonObject { ["enum"] = Names(all.Select(static t => t.Name)) } },
            ["allOf"] = new JsonArray([.. all.Select(type => new JsonObject {
                ["if"] = new JsonObject {
                    ["required"] = new JsonArray("type"),
                    ["properties"] = new JsonObject { ["type"] = new JsonObject { ["const"] = type.Name } }
                },
                ["then"] = Record(type, ["type", .. more])
            })])
        };
    }

    /// <summary>
    /// Describes the stored members of one class and gives a reference to that. The extra names are
    /// part of the key, because they change what is allowed: a component takes "type" and
    /// "enabled", the same class elsewhere perhaps only "type".
    /// </summary>
    JsonObject Record(Type type, params string[] more) {
        string name = string.Join('+', [type.FullName!, .. more]);
        if (definitions.ContainsKey(name)) return Ref(name);
        var properties = new JsonObject();
        var made = new JsonObject { ["type"] = "object", ["properties"] = properties, ["additionalProperties"] = false };
        definitions[name] = made;                       // first: a record may hold others of its kind
        if (summaries.Of(type) is { } summary) made["description"] = summary;
        // The record refuses names it doesn't list, so "type" must be listed here too. Its form is
        // left open, since the value was already tested where the record was chosen.
        foreach (string other in more) properties[other] = other == "enabled" ? Bool() : new JsonObject();
        foreach (var member in StoredType.Of(type).Members) {
            var form = FormOf(member.Type);
            // The summary may come from a base class, if the member is declared there.
            if (summaries.Of(type, member.Name) is { } text) form = Described(form, text);
            properties[member.Name] = form;
        }
        // Must come after the loop, to replace the form made from the stored member: authors write
        // an object of lists, and StateTexts makes Base64 of it.
        if (type == typeof(UIGraphicSwitch)) properties["states"] = States();
        return Ref(name);
    }

    // As authors write them; the builder makes bytes of it.
    JsonObject States() {
        // One list for each kind of state, with elements of the type its processor takes. Each
        // processor type must have its attribute, or this fails while the schemas are made.
        var all = new JsonObject();
        foreach (string name in ProcessorFactory.GetAllProcessorTypes().Keys) {
            string says = ProcessorFactory.GetAttributeForType(name)!.Description;
            all[name] = List(FormOf(ProcessorFactory.Create(name)!.GetElementType()), says + ": one value for each state");
        }
        return new() { ["type"] = "object", ["properties"] = all, ["additionalProperties"] = false };
    }

    // A reference takes no description beside it.
    static JsonObject Described(JsonObject form, string text) {
        if (form.ContainsKey("$ref")) form = new() { ["allOf"] = new JsonArray(form) };
        // What the form said already goes in brackets: "Way of the door" over a rotation gives
        // "Way of the door (Degrees about x, y and z)". The form itself is changed, so it must not
        // be shared with another member.
        form["description"] = form["description"] is { } more ? $"{text} ({more})" : text;
        return form;
    }

    /// <summary>
    /// Finds the form of a stored value by its type, calling itself for elements and values of
    /// collections. The order of the tests matters: special types come before the general groups
    /// they also belong to, and whatever is left at the end is taken for a class with stored
    /// members.
    /// </summary>
    JsonObject FormOf(Type type) {
        if (type == typeof(bool)) return Bool();
        if (type == typeof(string)) return new() { ["type"] = new JsonArray("string", "null") };
        if (type == typeof(float) || type == typeof(double)) return Number();
        // Must stand before the test for arrays, which would make a list of whole numbers of it.
        if (type == typeof(byte[])) return Text("Bytes as Base64");
        // Bool, float and double are also primitive, but have been dealt with above, so that what
        // comes here is written as a whole number.
        if (type.IsPrimitive) return new() { ["type"] = "integer" };
        if (type == typeof(Colour) || type == typeof(Colour32)) return Colour();
        // Written as three angles, although the value itself has four parts.
        if (type == typeof(System.Numerics.Quaternion)) return Numbers(3, "Degrees about x, y and z");
        if (type == typeof(LayerMask)) return List(Text("The name of a layer"));
        if (type == typeof(Curve)) {
            // A key is [time, value], with one or two slopes if wanted, so [0, 1] and [0, 1, 0, 0]
            // both pass and [0] doesn't.
            var key = new JsonObject { ["type"] = "array", ["minItems"] = 2, ["maxItems"] = 4, ["items"] = Number() };
            return OrNull(List(key, "Time and value, perhaps with the slopes before and after"));
        }
        // The two parts of a key differ in type, so only their number is checked, not what they
        // are.
        if (type == typeof(Gradient)) return OrNull(List(new() { ["type"] = "array", ["minItems"] = 2, ["maxItems"] = 2 }, "Time and colour"));
        if (Widths.TryGetValue(type, out int width)) return Numbers(width);
        if (type.IsEnum) return Enumeration(type);
        // Where a name could mean several, it stands together with the class.
        if (typeof(EngineObject).IsAssignableFrom(type)) return new() {
            ["type"] = new JsonArray("string", "null", "object"),
            ["properties"] = new JsonObject { ["type"] = Text(), ["asset"] = Text() }, ["required"] = new JsonArray("type", "asset"),
            ["additionalProperties"] = false,
            ["description"] = typeof(Asset).IsAssignableFrom(type) ? $"names a {type.Name}" : $"\"#id\" of a {type.Name} in this file"
        };
        if (type.IsArray) return OrNull(List(FormOf(type.GetElementType()!)));
        if (type.IsGenericType && type.GetGenericTypeDefinition() == typeof(List<>)) return OrNull(List(FormOf(type.GenericTypeArguments[0])));
        // The keys become names of members, so only the type of the values is described.
        if (type.IsGenericType && type.GetGenericTypeDefinition() == typeof(Dictionary<,>))
            return new() { ["type"] = new JsonArray("object", "null"), ["additionalProperties"] = FormOf(type.GenericTypeArguments[1]) };
        // The class stores a member of its own called "type", so that name can't also choose a
        // class here.
        if (StoredType.Of(type).Members.Any(static m => m.Name == "type")) return Record(type);
        var heirs = type.ContainsGenericParameters ? [] : StoredType.ClassNamesOf(type);
        // If another class can stand in this place, "type" has to tell which one it is.
        if (heirs.Exists(n => n != type.Name)) return HeirOf(type);
        // A reference can't be widened by OrNull, which needs a "type" to change, so null is
        // offered as a second choice.
        return new() { ["anyOf"] = new JsonArray(Record(type, "type"), new JsonObject { ["type"] = "null" }) };
    }

    // Without a "type" it is the class itself, if that can be made.
    JsonObject HeirOf(Type type) {
        // The word before the name keeps this apart from the record of the same class.
        string name = "any " + type.FullName;
        if (definitions.ContainsKey(name)) return Ref(name);
        // Holds the place while the heirs are described: if one of them has a member of this type,
        // it finds the name and refers to it. The finished form replaces it below.
        definitions[name] = new JsonObject();
        var choice = Choice(type);
        choice["type"] = new JsonArray("object", "null");
        if (!type.IsAbstract) {
            choice.Remove("required");
            // The form must say "object", because null also has no "type" and would otherwise be
            // held to the record.
            var hasNoType = new JsonObject { ["type"] = "object", ["not"] = new JsonObject { ["required"] = new JsonArray("type") } };
            choice["allOf"]!.AsArray().Add(new JsonObject { ["if"] = hasNoType, ["then"] = Record(type, "type") });
        }
        definitions[name] = choice;
        return Ref(name);
    }

    /// <summary>
    /// How many numbers stand for a value of each type. FormOf accepts exactly that many, so a type
    /// added here needs no test of its own there.
    /// </summary>
    static readonly Dictionary<Type, int> Widths = new() {
        [typeof(System.Numerics.Vector2)] = 2, [typeof(System.Numerics.Vector3)] = 3, [typeof(System.Numerics.Vector4)] = 4,
        [typeof(Vector2Int)] = 2, [typeof(Rect)] = 4, [typeof(RectInt)] = 4, [typeof(Bounds)] = 6
    };

    // ---- meshes and sounds ----

    void AddMeshes() {
        // Used in both forms of a mesh: the first takes a clone, the second this object itself.
        var skin = Fields(MeshImporter.SkinNames, new() {
            ["bones"] = List(Fields(MeshImporter.BoneNames, new() { ["name"] = Text(), ["position"] = Numbers(3), ["rotation"] = Numbers(3) }, "name")),
            ["weights"] = List(new() { ["type"] = "array" }, "For each vertex: pairs of bone and weight")
        }, "bones");
        var shape = Fields(MeshImporter.ShapeNames, new() {
            ["shape"] = new JsonObject { ["enum"] = Names(MeshImporter.Kinds) },
            ["size"] = new JsonObject {
                ["type"] = new JsonArray("number", "array"), ["items"] = Number(),
                ["description"] = "Width, height and depth, also of what is round; or one number for all three"
            },
            ["position"] = Numbers(3), ["rotation"] = Numbers(3, "Degrees about x, y and z"),
            ["part"] = Whole("The number of its material"), ["colour"] = Colour(), ["foot"] = Colour("At its lower end"), ["bone"] = Text(),
            ["beside"] = Text("Another bone, which moves what lies on its side: both legs swing a skirt"),
            ["holds"] = Text("Another bone, with which it goes half of the way: a skirt is held by the hips"),
            ["hangs"] = Number("Cloth below the shape before it, with which its upper end moves: how much its front is held, up to 1; its back is by half"),
            ["squares"] = Numbers(2, "Of a grid"), ["sides"] = Whole("Of what is round"), ["bevel"] = Number("Of a box"),
            ["taper"] = Number("How wide its upper end is beside the lower one"),
            ["uneven"] = Number("How many metres its corners lie off at most"), ["flat"] = Bool("With edges instead of soft light"),
            ["open"] = Bool("A cylinder or cone without its ends, which nobody sees")
        }, "shape");
        const string corners = "Numbers of vertices, three for each, clockwise for whoever looks at the side that is seen; "
            + "a list for each part if there are several";
        const string stored = "It can have stored light: pixels for each metre";
        // A file with "positions" is read as lists of vertices and needs "triangles"; any other
        // one is made of "shapes". The two can't be mixed, as neither form allows the main member
        // of the other. The items of "triangles" are left open, because they are numbers or whole
        // lists.
        definitions["mesh"] = new JsonObject {
            ["if"] = new JsonObject { ["required"] = new JsonArray("positions") },
            ["then"] = Fields(MeshImporter.ListNames, new() {
                ["positions"] = List(Numbers(3)), ["normals"] = List(Numbers(3)), ["uv"] = List(Numbers(2)), ["uv1"] = List(Numbers(2)),
                ["colours"] = List(Colour()), ["triangles"] = List([], corners),
                ["skin"] = skin.DeepClone().AsObject(), ["light"] = Number(stored)
            }, "triangles"),
            ["else"] = Fields(MeshImporter.ShapesNames, new() { ["shapes"] = List(shape), ["skin"] = skin, ["light"] = Number(stored) }, "shapes")
        };
    }

    void AddSounds() {
        // Only "layers" is required. Within a layer no member is, so a layer that lacks something
        // passes here.
        definitions["sound"] = Fields(SoundRecipe.Names, new() {
            ["seconds"] = Number(), ["loops"] = Bool(), ["stereo"] = Bool(), ["volume"] = Number(),
            ["rate"] = Whole("Samples a second, 48000 without it; 24000 for long sounds without high tones"),
            ["layers"] = List(Fields(SoundRecipe.LayerNames, new() {
                ["wave"] = Enumeration(typeof(SoundRecipe.Wave)), ["pitch"] = Number("Waves a second"), ["slide"] = Number("The pitch that it ends with"),
                ["notes"] = Text("Such as \"A4:1 C5+E5:2 -:1\", with lengths in beats"), ["tempo"] = Number("Beats a minute"),
                ["partials"] = List(Numbers(3), "Pitch, loudness and length beside the first"),
                ["volume"] = Number(), ["side"] = Number("-1 left, 1 right"), ["at"] = Number("Seconds before it begins"),
                ["attack"] = Number("Seconds until it is full"), ["fall"] = Number("Seconds until it is gone"),
                ["low"] = Number("Only what is lower"), ["high"] = Number("Only what is higher"),
                ["swell"] = Numbers(3, "Seconds, depth, and where it begins"), ["seed"] = Whole()
            }))
        }, "layers");

        // Also used for buses further down, which take this object itself, while "play" gets a
        // clone.
        var curves = List(Fields(BankText.CurveNames, new() {
            ["by"] = Text("A parameter"), ["volume"] = List(Numbers(2)), ["pitch"] = List(Numbers(2))
        }, "by"));
        var play = Fields(BankText.PlayNames, new() {
            ["file"] = Text("A sound beside the bank"), ["any"] = List(Ref("play")),
            ["by"] = Text("A group"), ["cases"] = new JsonObject { ["type"] = "object", ["additionalProperties"] = Ref("play") },
            ["input"] = Bool(), ["volume"] = Number(), ["pitch"] = Number(), ["loops"] = Bool(), ["range"] = Number("How far it is heard"),
            ["bus"] = Text(), ["streamed"] = Bool(), ["curves"] = curves.DeepClone().AsObject()
        });
        // Either the name of a sound or an object, whose "any" and "cases" hold the same form
        // again. So {"by": "ground", "cases": {"grass": "soft", "stone": {"any": ["a", "b"]}}}
        // passes. No member is required, so an empty object does, too.
        definitions["play"] = new JsonObject { ["anyOf"] = new JsonArray(Text("A sound"), play) };
        // Parameters, groups, buses and events are maps: their names are free, and only what
        // stands under each name has a form. An event is a list of actions, even if it has just
        // one.
        definitions["bank"] = Fields(BankText.FileNames, new() {
            ["parameters"] = Map(Number()), ["groups"] = Map(List(Text())),
            ["buses"] = Map(Fields(BankText.BusNames, new() { ["into"] = Text("Another bus"), ["reverb"] = Number("Seconds"), ["curves"] = curves })),
            ["events"] = Map(List(Fields(BankText.ActionNames, new() {
                ["play"] = Ref("play"), ["stop"] = Text("An event"),
                ["set"] = Text("A parameter or group"), ["to"] = new JsonObject { ["type"] = new JsonArray("number", "string") },
                ["fade"] = Number("Seconds"), ["delay"] = Number("Seconds")
            })))
        });
    }

    // ---- motion, films and people ----

    void AddPeople() {
        // Needed three times in a curve: the first two take clones and the last one this object.
        var keys = List(Numbers(4), "Each a time and three numbers");
        definitions["motion"] = Fields(MotionImporter.Names, new() {
            ["duration"] = Number("Seconds"), ["loops"] = Bool(), ["rate"] = Number("Pictures a second, 30 without it"),
            ["straight"] = Bool("From key to key without a swing"),
            ["curves"] = Map(Fields(MotionImporter.CurveNames, new() {
                ["rotation"] = keys.DeepClone().AsObject(), ["position"] = keys.DeepClone().AsObject(), ["scale"] = keys, ["straight"] = Bool()
            })),
            ["events"] = List(Fields(MotionImporter.EventNames, new() { ["time"] = Number(), ["call"] = Text("A method"), ["argument"] = Whole() }, "call"))
        }, "duration", "curves");
        definitions["film"] = Fields(FilmImporter.Names, new() {
            ["shows"] = Enumeration(typeof(FilmImporter.Drawing)), ["width"] = Whole("Pixels, a multiple of 64")
        }, "shows");
        // The shapes are only required to be objects here; the names in them aren't compared,
        // unlike those of a mesh. Colours are maps in maps, so a colour lies two free names deep.
        definitions["part"] = Fields(PartImporter.Names, new() {
            ["part"] = Text("Where it goes, such as Body, Hair, WeaponR"), ["bones"] = Text("A .bones.json file"),
            ["rigid"] = Bool("It hangs on a node and doesn't bend"), ["states"] = Text("What the figure can do, such as \"human\""),
            ["role"] = Text(), ["pattern"] = Text("A picture over all of it"),
            ["materials"] = List(Text("A material"), "Of shapes with \"part\" 1, then 2 and so on"),
            ["shapes"] = List(new() { ["type"] = "object" }, "As those of meshes; \"both\" repeats one on the right side"), ["colours"] = Map(Map(Colour()))
        }, "part", "bones", "shapes", "colours");
        // The file has no fixed names at its top: each member is a state with a name of its own,
        // and each needs a "clip".
        definitions["states"] = Map(Fields(StatesImporter.Names, new() {
            ["clip"] = Text("A .motion.json file"), ["speed"] = Text("A parameter that it is multiplied with"), ["preload"] = Bool(),
            ["effects"] = List(Fields(StatesImporter.EffectNames, new() {
                ["show"] = Text("An effect"), ["bone"] = Text(), ["at"] = Number("Seconds after the beginning"), ["lasts"] = Number("Seconds"),
                ["stays"] = Bool("Where it began"), ["repeats"] = Bool(), ["curves"] = Map(List(Numbers(2)))
            }, "show")),
            ["sounds"] = List(Fields(StatesImporter.SoundNames, new() {
                ["play"] = Text("An event of a bank"), ["at"] = Number("Seconds after the beginning"), ["lasts"] = Number("Seconds"),
                ["always"] = Bool("It stays with the figure")
            }, "play"))
        }, "clip"));
    }

    // ---- grounds and levels ----

    void AddGrounds() {
        // A function instead of a value, because each use needs nodes of its own. Hills copies the
        // dictionary and adds its two names to it.
        Dictionary<string, JsonObject> Area() => new() { ["at"] = Numbers(2, "x and z"), ["size"] = Numbers(2), ["turn"] = Number("Degrees") };
        JsonObject Areas() => List(Fields(Ground.AreaNames, Area(), "at", "size"));
        // A list of points of two or three numbers, so [10, 20] and [10, 20, 3] pass. The argument
        // only tells in the description what the third one is.
        JsonObject Line(string third) =>
            List(new() { ["type"] = "array", ["minItems"] = 2, ["maxItems"] = 3, ["items"] = Number() }, "x and z, perhaps with " + third);
        JsonObject Hills() => List(Fields(Ground.HillNames, new(Area()) {
            ["height"] = Number("Metres"), ["soft"] = Number("How wide its edge is, 0 to 1")
        }, "at", "size", "height"));
        // Roads are a map and rivers a list of the same form, so roads have names, by which "road"
        // in a level can mean one, and rivers have none.
        JsonObject Way() => Fields(Ground.NamesOfWay, new() { ["width"] = Number("Metres"), ["points"] = Line("a height") }, "width", "points");
        definitions["ground"] = Fields(Ground.Names, new() {
            ["corner"] = Numbers(2, "Its lowest x and z"), ["size"] = Number("Metres along each side"),
            ["lowest"] = Number("Over the sea"), ["highest"] = Number("Over the sea"), ["seed"] = Whole("Another one gives other details"),
            ["shore"] = Line("the height of a cliff; the sea lies on its right"), ["hills"] = Hills(), ["islands"] = Hills(),
            ["places"] = Map(Fields(Ground.NamesOfPlace, new() {
                ["at"] = Numbers(2, "x and z"), ["radius"] = Number("Metres that are level"),
                ["trodden"] = Number("Metres of bare earth in its middle, where that is less"),
                ["height"] = Number("Over the sea; as the ground is there without it"), ["turn"] = Number("Degrees")
            }, "at")),
            ["roads"] = Map(Way()), ["rivers"] = List(Way()), ["fields"] = Areas(), ["woods"] = Areas(),
            ["low"] = List(Fields(Ground.LowNames, new() {
                ["from"] = Numbers(2), ["to"] = Numbers(2), ["below"] = Number("The ground is no higher there"), ["slope"] = Number("Of its edges")
            }, "from", "to", "below")),
            ["meshes"] = Map(Fields(GroundMesh.Names, new() {
                ["from"] = Numbers(2), ["to"] = Numbers(2), ["step"] = Number("Metres from point to point"), ["origin"] = Text("A place")
            }, "from", "to", "step"))
        }, "corner", "size", "lowest", "highest");

        // Stands both as a file of its own and as a member of a level, which takes this object
        // after the file's definition got a clone.
        var walk = Fields(WalkImporter.Names, new() {
            ["scenes"] = List(Text(), "Whose colliders count"), ["from"] = Numbers(2), ["to"] = Numbers(2),
            ["lowest"] = Number("Nobody walks below that height"), ["reach"] = Map(Numbers(2, "One must get there on foot"))
        }, "from", "to");
        var solid = new JsonObject { ["type"] = new JsonArray("number", "boolean"), ["description"] = "The radius that one walks into, or true for its box" };
        definitions["walk"] = walk.DeepClone().AsObject();
        // All names are required: the list of allowed names is passed again as the required ones.
        definitions["light"] = Fields(LitSceneImporter.Names, new() {
            ["picture"] = Text("Made for the scene beside it"), ["level"] = Text("The one round it, whose sun goes its way here, too")
        }, LitSceneImporter.Names);
        // No member of a level is required at its top, only within its parts, such as "material"
        // for terrain or "mesh", "apart" and "materials" for growth. The stored light is just an
        // object with a description, so its members aren't checked here.
        definitions["level"] = Fields(LevelImporter.Names, new() {
            ["qualities"] = List(Text()), ["grass"] = Fields(["mesh", "material"], new() { ["mesh"] = Text(), ["material"] = Text() }, "material"),
            ["terrain"] = Fields(TerrainSource.Names, new() {
                ["size"] = Numbers(3), ["material"] = Text(), ["levels"] = Whole("Of detail"),
                ["heights"] = Text("A picture; black is low"), ["layers"] = List(Text(), "Kinds of ground, or square pictures")
            }, "material"),
            ["ground"] = Text("A .ground.json file"), ["scenes"] = Map(Text("The scene that stands at this place of the ground")),
            ["growth"] = List(Fields(Growth.Names, new() {
                ["mesh"] = Text(), ["close"] = Text("A mesh that comes on top near the player"), ["materials"] = List(Text()),
                ["stem"] = Number("Metres of its height that don't count in how large it is"),
                ["apart"] = Number("Metres"), ["on"] = List(new() { ["enum"] = Names(Ground.Kinds) }), ["slope"] = Number("The steepest, in degrees"),
                ["height"] = Numbers(2, "From and to, over the sea"), ["size"] = Numbers(2, "From and to"), ["turn"] = Number("Degrees"),
                ["share"] = Number("How many tries succeed, 0 to 1"), ["clumps"] = Number("Metres: how large the groups are"),
                ["gates"] = Number("Metres between two gaps of what stands along a road"), ["solid"] = solid, ["layer"] = Layer(),
                ["quality"] = Whole("The lowest that has it"), ["grass"] = Bool("Drawn by the thousand near the player"),
                ["road"] = Text("Along this one"), ["beside"] = Number("Metres from the road"),
                ["sides"] = new() { ["enum"] = new JsonArray("left", "right", "both", "turns") },
                ["from"] = Number("Metres along the road"), ["to"] = Number("Metres along the road")
            }, "mesh", "apart", "materials")),
            ["sectors"] = List(Fields(LevelImporter.SectorNames, new() {
                ["centre"] = Numbers(3), ["size"] = Numbers(3), ["layer"] = Layer(), ["subscene"] = Text("The name of what stands there"),
                ["templates"] = List(Text(), "One for each quality, on top of those before it"),
                ["objects"] = List(Fields(LevelImporter.ObjectNames, new() {
                    ["mesh"] = Text(), ["materials"] = List(Text()), ["position"] = Numbers(3), ["rotation"] = Numbers(3), ["scale"] = Numbers(3),
                    ["quality"] = Whole("The lowest that has it"),
                    ["turn"] = Fields(SceneryMotion.TurnNames, new() {
                        ["axis"] = new() { ["enum"] = new JsonArray("X", "Y", "Z") }, ["seconds"] = Number(),
                        ["degrees"] = Number("To both sides; all round without it")
                    }, "seconds"),
                    ["move"] = Fields(SceneryMotion.MoveNames, new() { ["by"] = Numbers(3), ["seconds"] = Number("There and back") }, "by", "seconds")
                }, "mesh")),
                ["grass"] = Fields(GrassField.Names, new() { ["count"] = Whole(), ["seed"] = Whole(), ["colour"] = Colour(), ["height"] = Number() })
            })),
            ["walk"] = walk,
            ["light"] = new() { ["type"] = "object", ["description"] = "Stored light: \"metres\" a pixel, the way of the \"sun\", and \"sets\" by name" }
        });
    }

    // ---- pictures and fonts ----

    void AddPictures() {
        var sprite = new Dictionary<string, JsonObject> { ["border"] = Numbers(4, "Pixels that aren't stretched: left, bottom, right, top"),
            ["pivot"] = Numbers(2, "0 to 1"), ["pixelsPerUnit"] = Number() };
        // Cloned, because the forms themselves go to the single sprite below, while the parts need
        // the same ones and an area besides.
        var part = sprite.ToDictionary(static s => s.Key, static s => s.Value.DeepClone().AsObject());
        part["area"] = Numbers(4, "Left, bottom, width and height in pixels");
        // With "parts" a picture holds several sprites, each with its "area", and options such as
        // "border" belong into the parts; beside "parts" they are refused. Without it the options
        // are those of one sprite.
        definitions["sprites"] = new JsonObject {
            ["if"] = new JsonObject { ["required"] = new JsonArray("parts") },
            ["then"] = Fields(["parts"], new() { ["parts"] = Map(Fields(SpriteImporter.PartNames, part, "area")) }),
            ["else"] = Fields(SpriteImporter.Names, sprite)
        };
        // Nothing is required, since pictures, letters or plates alone can fill an atlas. That at
        // least one picture comes of them is checked by AtlasImporter.
        definitions["atlas"] = Fields(SpriteImporter.AtlasNames, new() {
            ["pictures"] = List(Text(), "Paths, with * for any name and **/ for any folders"), ["size"] = Whole("Pixels: no side gets longer"),
            ["late"] = Bool("Its picture is loaded when somebody needs it"),
            ["letters"] = List(Fields(LetterPictures.Names, new() {
                ["font"] = Text("A TrueType file"), ["size"] = Number("Pixels"), ["characters"] = Text("Each that is needed"),
                ["outline"] = Whole("Pixels"), ["ink"] = Colour()
            }, "characters")),
            ["plates"] = Map(Fields(PlatePictures.Names, new() {
                ["size"] = Numbers(2, "Pixels"), ["round"] = Number("Pixels of its corners"), ["colour"] = Colour(), ["edge"] = Colour(),
                ["edgeWidth"] = Number("Pixels"), ["border"] = Number("Pixels that aren't stretched")
            }, "size"))
        });
        // The two names of "type" are taken from the classes, as TextureArrayImporter compares the
        // text with the name of the class, too.
        definitions["texture"] = Fields(TextureImporter.NamesOfMany, new() {
            ["type"] = new() { ["enum"] = new JsonArray(nameof(TextureArray), nameof(CubeTexture)) },
            ["images"] = List(Text(), "Of equal size; of a cube right, left, up, down, ahead and behind"),
            ["format"] = Enumeration(typeof(TextureFormat)), ["filter"] = Enumeration(typeof(TextureFilter)),
            ["wrap"] = Enumeration(typeof(TextureWrap)), ["mips"] = Bool("Smaller copies for what is far away"),
            ["linear"] = Bool("It holds numbers, no colours"), ["readable"] = Bool("Code can read its pixels"), ["anisotropy"] = Whole(), ["mipBias"] = Number()
        }, "type", "images");
        definitions["font"] = Fields(FontImporter.Names, new() {
            ["source"] = Text("A TrueType file"), ["size"] = Number("Pixels that it is drawn with, 40 without it"),
            ["margin"] = Whole("Pixels round each character"), ["atlas"] = Numbers(2, "Pixels"),
            ["growing"] = Bool("It draws what it lacks while the game runs"),
            ["bake"] = Text("A text file with characters that are drawn beforehand"), ["fallbacks"] = List(Text(), "Fonts for what it lacks"),
            ["prebakedLayer"] = Whole()
        }, "source");
    }

    // ---- maps, cells and masks ----

    void AddMaps() {
        definitions["map"] = Fields(MapImporter.Names, new() {
            ["level"] = Text("A .level.json file"), ["scenes"] = List(Text(), "Scenes or objects that stand as they are"),
            ["pictures"] = Map(Fields(MapImporter.PictureNames, new() {
                ["at"] = Numbers(2, "Its middle, x and z"), ["tall"] = Number("Metres from south to north"), ["size"] = Numbers(2, "Pixels")
            }, "at", "tall"))
        }, "pictures");
        definitions["cells"] = Fields(CellsImporter.Names, new() { ["scene"] = Text("A .scene.json file"),
            ["cell"] = Whole("Metres along each side") }, "scene", "cell");
        // Null marks a hole in a row, so that the cells after it keep their places.
        var height = new JsonObject { ["type"] = new JsonArray("number", "null") };
        definitions["mask"] = Fields(MaskImporter.Names, new() {
            ["rows"] = List(List(height), "Heights in metres, null where there is nothing; the farthest row first"),
            ["centre"] = Numbers(2, "The cell that is put down")
        }, "rows");
    }

    // ---- panels over the world ----

    void AddPanels() {
        // Builds all forms anew for each kind of node and takes those that are named. Since only
        // these reach Fields, a name without a form fails at the lookup, but a form that no kind
        // uses any longer isn't noticed.
        JsonObject Node(string[] names) {
            var forms = new Dictionary<string, JsonObject> {
                ["name"] = Text(), ["image"] = Text("A sprite"), ["text"] = Text(), ["row"] = Number("Pixels between those in it"),
                ["column"] = Number("Pixels between those in it"), ["size"] = Numbers(2), ["height"] = Number(),
                ["at"] = Numbers(2), ["pivot"] = Numbers(2), ["anchor"] = Numbers(2), ["active"] = Bool(), ["nodes"] = List(Ref("panel node")),
                ["colour"] = Colour(), ["clickable"] = Bool(),
                ["around"] = Numbers(2, "It is as large as what is in it, and so much more"), ["fontSize"] = Number(), ["style"] = Text(),
                ["letterSpacing"] = Number(), ["lineSpacing"] = Number(), ["widest"] = Number(),
                ["wraps"] = Bool(), ["shrinks"] = Bool(), ["align"] = Text(), ["reversed"] = Bool()
            };
            return Fields(names, names.ToDictionary(static n => n, n => forms[n]));
        }
        static JsonObject Has(string name) => new() { ["required"] = new JsonArray(name) };
        // The first condition that holds decides: a node with "image" is an image, even if it has
        // "text" too; then comes "text", and a node with neither is a line. The nodes inside refer
        // back here by name.
        definitions["panel node"] = new JsonObject {
            ["if"] = Has("image"), ["then"] = Node(PanelImporter.ImageNames),
            ["else"] = new JsonObject { ["if"] = Has("text"), ["then"] = Node(PanelImporter.TextNames), ["else"] = Node(PanelImporter.LineNames) }
        };
        definitions["panel"] = Fields(PanelImporter.Names, new() { ["scale"] = Numbers(2, "Far away and close by"), ["priority"] = Number(),
            ["nodes"] = List(Ref("panel node")) }, "nodes");
    }

    // ---- skeletons, crowds, baked effects and lists of assets ----

    void AddOthers() {
        definitions["bones"] = Fields(["children"], new() { ["children"] = List(Ref("object")) }, "children");
        // As for lights, all names of the file are required.
        definitions["sheets"] = Fields(SheetsImporter.Names, new() {
            ["bones"] = Text("A .bones.json file"),
            ["clips"] = List(List(Text("A .motion.json file")), "Of several together the last one counts for the bones that it moves"),
            ["sheets"] = List(Fields(SheetsImporter.SheetNames, new() {
                ["show"] = List(List(Text("A part and its colour, such as \"coat_red\"")), "What is on each"),
                ["over"] = List(Text(), "What hides some of it"), ["fine"] = Whole("So many times as many pixels each way")
            }, "show"))
        }, SheetsImporter.Names);
        // The records are made without extra names, as the place already tells the class: a "type"
        // is refused here unless the class stores such a member itself.
        definitions["baked"] = Fields(BakedImporter.Names, new() {
            ["emitter"] = Record(typeof(ParticleEmitter)), ["renderer"] = Record(typeof(ParticleRenderer)),
            ["rotation"] = Numbers(3, "Degrees about x, y and z"), ["frames"] = Whole("How many pictures"), ["seconds"] = Number()
        }, "emitter", "frames", "seconds");
        var classes = StoredType.ClassNamesOf(typeof(Asset)).Distinct().Order(StringComparer.Ordinal)
            .Select(static n => StoredType.FindClass(n, typeof(Asset))!).ToList();
        // "common" and "assets" must be listed here, although their exact forms come below: the
        // ban on other names only knows the members listed beside it, not those within "allOf".
        var list = Fields(AssetsImporter.Names, new() {
            ["type"] = new() { ["enum"] = Names(classes.Select(static t => t.Name)) }, ["common"] = Form("object", "What all have"),
            ["assets"] = Map(Form("object", "What it has of its own"))
        }, "type", "assets");
        // The class is named once for the whole file and decides the form of "common" and of each
        // asset. The condition doesn't ask whether "type" is there, as the list itself requires
        // it.
        list["allOf"] = new JsonArray([.. classes.Select(type => new JsonObject {
            ["if"] = new JsonObject { ["properties"] = new JsonObject { ["type"] = new JsonObject { ["const"] = type.Name } } },
            ["then"] = new JsonObject { ["properties"] = new JsonObject { ["common"] = Record(type, "type"), ["assets"] = Map(Record(type, "type")) } }
        })]);
        definitions["assets"] = list;
    }

    static JsonObject Layer() => new() { ["enum"] = Names(SectorGrid.Layers), ["description"] = "From how far away it is there" };

    // ---- parts of schemas ----

    /// <summary>An object with the names that the builder allows, each in its form.</summary>
    static JsonObject Fields(string[] names, Dictionary<string, JsonObject> forms, params string[] required) {
        // Looks both ways, so a name added to an importer, or taken from it, stops the making of
        // schemas until its form here follows. With the names a and b and forms for a and c, it
        // reports b.
        if (names.Except(forms.Keys).Concat(forms.Keys.Except(names)).FirstOrDefault() is { } odd)
            throw new InvalidOperationException($"The schemas know \"{odd}\" otherwise than the builder");
        // Puts the forms themselves into the new object, so a form that already has a parent fails
        // here.
        var properties = new JsonObject(names.Select(n => KeyValuePair.Create(n, (JsonNode?)forms[n])));
        var made = new JsonObject { ["type"] = "object", ["properties"] = properties, ["additionalProperties"] = false };
        if (required.Length > 0) made["required"] = Names(required);
        return made;
    }

    static JsonObject Form(string type, string? text) => text == null ? new() { ["type"] = type } : new() { ["type"] = type, ["description"] = text };
    static JsonObject Text(string? text = null) => Form("string", text);
    static JsonObject Bool(string? text = null) => Form("boolean", text);
    static JsonObject Number(string? text = null) => Form("number", text);
    static JsonObject Whole(string? text = null) => Form("integer", text);
    /// <summary>
    /// The name becomes part of an address, where these characters must be escaped: "any
    /// Engine.Box" gives "#/definitions/any%20Engine.Box". The definition keeps its plain name.
    /// </summary>
    static JsonObject Ref(string name) => new() { ["$ref"] = "#/definitions/" + name.Replace("+", "%2B").Replace(" ", "%20").Replace("`", "%60") };
    /// <summary>
    /// Any names are allowed, and each value has the one form.
    /// </summary>
    static JsonObject Map(JsonObject values) => new() { ["type"] = "object", ["additionalProperties"] = values };
    /// <summary>
    /// Changes the form it gets and returns the same one. It needs a "type" that is a single word,
    /// so it doesn't fit a reference, an "anyOf" or a form that already allows null.
    /// </summary>
    static JsonObject OrNull(JsonObject form) { form["type"] = new JsonArray((string)form["type"]!, "null"); return form; }

    static JsonObject Colour(string? text = null) {
        var made = Text(text ?? "Such as \"#FFE0C0\", with opacity \"#FFE0C080\"");
        made["format"] = "color-hex";
        return made;
    }

    static JsonObject List(JsonObject items, string? text = null) {
        var made = Form("array", text);
        made["items"] = items;
        return made;
    }

    static JsonObject Numbers(int count, string? text = null) {
        // Least and most are the same, so Numbers(3) takes [1, 2, 3] and refuses [1, 2].
        var made = List(Number(), text);
        (made["minItems"], made["maxItems"]) = (count, count);
        return made;
    }

    static JsonArray Names(IEnumerable<string> names) => new([.. names.Select(static n => (JsonNode)n)]);

    // Several stand with commas between.
    static JsonObject Enumeration(Type type) {
        string[] names = Enum.GetNames(type);
        var one = new JsonObject { ["enum"] = Names(names) };
        if (!type.IsDefined(typeof(FlagsAttribute))) return one;
        string any = string.Join('|', names);
        // For the names A and B the pattern is ^(A|B)(, *(A|B))+$, which takes "A, B" and "A,B".
        // It needs two names at least; a single one passes through the plain list, which editors
        // can offer.
        return new() { ["anyOf"] = new JsonArray(one, new JsonObject { ["type"] = "string", ["pattern"] = $"^({any})(, *({any}))+$" }) };
    }
}
