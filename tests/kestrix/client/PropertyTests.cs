/*
 * Checks replicated properties from the bytes of a change to the fields, containers and callbacks
 * it reaches. A small entity with a component, a pet, dictionaries and lists is built from an
 * image, then changes are applied to it by target number and its callbacks note what they hear.
 * Further tests cover the value format, the checks of faulty declarations, and documents that
 * servers store and load. The helpers Map, Image and Values make the input, and log lines
 * collected by the runtime serve as evidence for what is not thrown.
 */
using System.Buffers;
using Kestrix.Client;
using Kestrix.Common;
using Kestrix.Common.Entity;
using Kestrix.Property.Client;
using Kestrix.Property.Common;
using Kestrix.Tests.Runtime;
using MessagePack;
using IPropertyEntityServer = Kestrix.Property.Server.IPropertyEntityServer;
using PropertyOwner = Kestrix.Property.Server.PropertyOwner;
using ServerObject = Kestrix.Property.Server.CustomObject;
using ServerRuntimeTypeChecker = Kestrix.Property.Server.ServerRuntimeTypeChecker;
using static Kestrix.Property.Server.ICustomObjectServerExtensions;

namespace Kestrix.Tests.Client;

public enum Mood : short { Calm, Angry }

/// <summary>An entity with replicated fields of every sort.</summary>
public class PropertyEntity(string? entityId) : ClientEntity(entityId) {
    [Property(PropertyFlag.OWN_CLIENT)] public int Level = 1;
    [Property(PropertyFlag.OWN_CLIENT)] public string? Title;
    [Property(PropertyFlag.OWN_CLIENT)] public Mood Mood;
    [Property(PropertyFlag.OWN_CLIENT)] public double Speed;
    /// <summary>
    /// Replicated by its attribute but private. A change sent for it is refused, and GetSecret lets
    /// a test see that 5 is still there.
    /// </summary>
    [Property(PropertyFlag.OWN_CLIENT)] private int Secret = 5;
    /// <summary>
    /// Marked PERSISTENT where the other replicated fields have OWN_CLIENT. After a teleport the
    /// pet is kept, while Guest is dropped and Coins emptied.
    /// </summary>
    [Property(PropertyFlag.PERSISTENT)] public PropertyPet? Pet;
    [Property(PropertyFlag.OWN_CLIENT)] public PropertyDict<string, int>? Coins;
    [Property(PropertyFlag.OWN_CLIENT)] public PropertyList<PropertyPet>? Others;
    [Property(PropertyFlag.OWN_CLIENT)] public PropertyPet? Guest;
    /// <summary>
    /// Holds a container from the start that no server has numbered; the server's own must be able
    /// to replace it.
    /// </summary>
    [Property(PropertyFlag.OWN_CLIENT)] public PropertyDict<string, int> Marks = new();
    /// <summary>
    /// Has no attribute, so a change sent for it must be refused although the field is public.
    /// </summary>
    public int Local = 7;

    public int GetSecret() => Secret;
    public List<string> Heard { get; } = [];

    /// <summary>
    /// The component is added during construction, so that its fields can take part when changes
    /// arrive for target 3.
    /// </summary>
    public override void OnConstruction() => AddComponent(new PropertyPart());

    [PropertyCallback("Level")]
    void OnLevel(PropertyEntity obj, PNotify op, int old, int now, string key) {
        // Noted before the throw, and the field already has its new value by then.
        Heard.Add($"{op} {key} {old} to {now}");
        if (now < 0) throw new InvalidOperationException("no such level");
    }

    /// <summary>
    /// A star stands for the elements of a container. "Coins.*" hears of entries but not of a new
    /// dictionary put in place of the old one.
    /// </summary>
    [PropertyCallback("Pet", "Pet.Name", "Coins.*", "Others.*", "Others.*.Name")]
    void OnAnything(object obj, PNotify op, object? old, object? now, object key) =>
        Heard.Add($"{op} {(obj as ICustomTypeClient)?.GetFullFieldPath()} {key} {old ?? "none"} to {now ?? "none"}");
}

public class PropertyPart : BaseComponent {
    [Property(PropertyFlag.OWN_CLIENT)] public float Heat;

    [PropertyCallback("Heat")]
    void OnHeat(PropertyPart obj, PNotify op, float old, float now, string key) => GetOwner<PropertyEntity>()!.Heard.Add($"heat {old} to {now}");
}

public class PropertyPet : PropertyObject {
    [Property(PropertyFlag.OWN_CLIENT)] public string? Name;
    /// <summary>
    /// Lets the heard lines show pets by name, as in "Rex to Mia".
    /// </summary>
    public override string ToString() => Name ?? "nameless";
}

public sealed class PropertyTests : IDisposable {
    readonly RunningRuntime runtime = new();
    readonly GameClient client;
    readonly PropertyEntity entity;

    public PropertyTests() {
        Records.Ready();
        client = new GameClient.Builder().Build();
        // "$" holds a container's own data, here its number pid; the other keys are fields or
        // entries. Pet becomes 1 and Coins 2.
        object pet = Map(("$", Map(("pid", 1u))), ("Name", "Rex")), coins = Map(("$", Map(("pid", 2u))), ("gold", 5));
        // "Unknown" matches no field of the entity, and creation must get past it.
        var image = Image(Map(("Level", 3), ("Unknown", 1), ("Pet", pet), ("Coins", coins)));
        entity = (PropertyEntity)client.CreateEntity("PropertyEntity", null, image, null)!;
    }

    public void Dispose() {
        // The client goes first, while the runtime it works on is still there.
        client.ShutdownChannelManager();
        runtime.Dispose();
    }

    static Dictionary<string, object?> Map(params (string, object?)[] entries) => entries.ToDictionary(entry => entry.Item1, entry => entry.Item2);

    /// <summary>
    /// An image is a zero byte followed by the packed map of fields.
    /// </summary>
    static byte[] Image(object fields) => [0, .. Values(fields)];

    /// <summary>
    /// Packs the values one after another with no array around them, as a change payload expects.
    /// The writer must be flushed, or its last bytes would not reach the buffer.
    /// </summary>
    static byte[] Values(params object?[] values) {
        var buffer = new ArrayBufferWriter<byte>();
        var writer = new MessagePackWriter(buffer);
        foreach (object? value in values) KestrixPropertyFormatter.Instance.Serialize(ref writer, value, KestrixPropertyResolver.Options);
        writer.Flush();
        return buffer.WrittenSpan.ToArray();
    }

    /// <summary>
    /// An even target is twice the pid of a container, with 0 for the entity: Pet with pid 1 is 2,
    /// Coins with pid 2 is 4. An odd target counts components: 1 is the entity again and 3 its
    /// first part. The closing false lets errors for unknown targets be thrown.
    /// </summary>
    void Change(uint target, byte op, params object?[] data) =>
        entity.HandlePropertyChange(new PropertyChange { PropertyId = target, OpType = op, ReadPayload = Values(data) }, false);

    [Fact]
    public void Changes_reach_fields_components_and_containers() {
        Assert.Equal((3, "Rex", 5), (entity.Level, entity.Pet!.Name, entity.Coins!["gold"]));
        Change(0, 1, "Level", 4);
        Change(1, 1, "Level", 5);
        Change(0, 1, "Mood", Mood.Angry);
        Change(0, 1, "Title", null);
        Change(3, 1, "Heat", 1.5f);
        Change(2, PropertyOp.SET, "Name", "Bello");
        Change(4, PropertyOp.ADD, "silver", 9);
        Change(4, PropertyOp.REMOVE, "gold");
        Assert.Equal((5, Mood.Angry, "Bello", 1), (entity.Level, entity.Mood, entity.Pet.Name, entity.Coins.Count));
        // Mood and Title changed too but have no callback, so they are absent. A dictionary entry
        // that was not there, or is gone, reads as the default 0.
        Assert.Equal([
            "OBJ_MODIFY Level 3 to 4", "OBJ_MODIFY Level 4 to 5", "heat 0 to 1.5",
            "OBJ_MODIFY Pet Name Rex to Bello", "DICT_ADD Coins silver 0 to 9", "DICT_REMOVE Coins gold 5 to 0"
        ], entity.Heard);
    }

    [Fact]
    public void A_new_container_takes_the_old_one_s_place() {
        PropertyPet old = entity.Pet!;
        Change(0, 1, "Pet", Map(("$", Map(("pid", 9u))), ("Name", "Mia")));
        // The pet with pid 1 left the tree, so target 2 leads nowhere; the new one has pid 9 and
        // answers to 18.
        Assert.Throws<InvalidOperationException>(() => Change(2, PropertyOp.SET, "Name", "x"));
        Change(18, PropertyOp.SET, "Name", "Tom");
        // The first element of a packed list is its own data, not an item. Ina is therefore item
        // 0, and the list has pid 10 and target 20.
        Change(0, 1, "Others", new object[] { Map(("pid", 10u)), Map(("$", Map(("pid", 11u))), ("Name", "Ina")) });
        Change(20, PropertyOp.ADD, Map(("$", Map(("pid", 12u))), ("Name", "Ole")));
        Change(24, PropertyOp.SET, "Name", "Oli");
        // Removes by index. Ina goes together with her number, so target 22 is unknown afterwards.
        Change(20, PropertyOp.REMOVE, 0);
        Assert.Throws<InvalidOperationException>(() => Change(22, PropertyOp.SET, "Name", "x")); // gone with its element
        // Ole, now Oli, still holds pid 12, so a second element with that number is refused and no
        // callback runs.
        Assert.Throws<PropertyIdConflictException>(() => Change(20, PropertyOp.ADD, Map(("$", Map(("pid", 12u))), ("Name", "Eva"))));
        Change(0, 1, "Pet", null);
        Assert.Equal([
            "OBJ_MODIFY  Pet Rex to Mia", "OBJ_MODIFY Pet Name Mia to Tom",
            "LIST_ADD Others 1 none to Ole", "OBJ_MODIFY Others.* Name Ole to Oli",
            "LIST_REMOVE_AT Others 0 Ina to none", "OBJ_MODIFY  Pet Tom to none"], entity.Heard);
        // The replaced pet keeps its own values; the change addressed to its old target did not
        // touch it.
        Assert.Equal("Rex", old.Name);
    }

    /// <summary>
    /// Types must match exactly: a byte 7 is no int, even if it would fit. Target 5 would be a
    /// second component and 64 the container with pid 32; the entity has neither.
    /// </summary>
    [Theory]
    [InlineData(0u, "Level", (byte)7, typeof(ArgumentException))] // not the field's type
    [InlineData(0u, "Level", null, typeof(ArgumentException))]
    [InlineData(0u, "Local", 8, typeof(InvalidOperationException))] // public, but nobody replicates it
    [InlineData(0u, "Secret", 8, typeof(InvalidOperationException))]
    [InlineData(0u, "Missing", 8, typeof(InvalidOperationException))]
    [InlineData(5u, "Heat", 1f, typeof(InvalidOperationException))]
    [InlineData(64u, "x", 1, typeof(InvalidOperationException))]
    public void What_is_not_meant_to_change_does_not(uint target, string name, object? value, Type error) {
        Assert.IsAssignableFrom(error, Record.Exception(() => Change(target, 1, name, value)));
        Assert.Equal((3, 7, 5), (entity.Level, entity.Local, entity.GetSecret()));
        Assert.Empty(entity.Heard);
        // With the flag set to true the same unknown target or field passes without an exception.
        // Values of the wrong type are left out of this check.
        if (error == typeof(InvalidOperationException))
            entity.HandlePropertyChange(new PropertyChange { PropertyId = target, OpType = 1, ReadPayload = Values(name, value) }, true);
    }

    [Fact]
    public void A_callback_that_fails_is_logged_after_the_change() {
        // The field is written before its callback runs, so the failure is thrown and logged but
        // does not undo the change.
        Assert.Throws<InvalidOperationException>(() => Change(0, 1, "Level", -1));
        Assert.Equal(-1, entity.Level);
        Assert.True(runtime.Log.Has("OnFieldChanged Exception - fieldPath:Level"));
    }

    [Fact]
    public void Another_place_keeps_what_goes_along() {
        entity.ResetPropertiesAfterTeleport();
        Assert.Equal("Rex", entity.Pet!.Name);
        Assert.Empty(entity.Coins!);
        Assert.Equal(3, entity.Level);

        Dictionary<string, object?> guest = Map(("$", Map(("pid", 30u))), ("Name", "Ann"));
        Change(0, 1, "Guest", guest);
        entity.ResetPropertiesAfterTeleport();
        Assert.Null(entity.Guest);
        // Pid 30 is used a second time. That works only if the teleport has let go of the old
        // numbers; otherwise this would be a conflict.
        Change(0, 1, "Guest", guest); // the next server counts from the beginning
        Assert.Equal("Ann", entity.Guest!.Name);
    }

    [Fact]
    public void A_container_that_the_game_made_gives_way_to_the_server_s() {
        // The dictionary made by the field initialiser has no server number, and the one with pid
        // 31 simply takes its place.
        Change(0, 1, "Marks", Map(("$", Map(("pid", 31u))), ("maths", 2)));
        Assert.Equal(2, entity.Marks["maths"]);
    }

    /// <summary>
    /// Numbers are written at full width and not in the shortest form: -1 as an int is D2 and four
    /// bytes, not FF. The marker thus tells the reader which type to return.
    /// </summary>
    [Theory]
    [InlineData((byte)200, "CCC8")]
    [InlineData((sbyte)-1, "D0FF")]
    [InlineData(-1, "D2FFFFFFFF")]
    [InlineData(5UL, "CF0000000000000005")]
    [InlineData(1f, "CA3F800000")]
    [InlineData(null, "C0")]
    [InlineData(new byte[] { 1 }, "C40101")]
    public void Values_keep_their_type(object? value, string bytes) {
        Assert.Equal(bytes, Convert.ToHexString(Values(value)));
        Assert.Equal(value, ReadValue(bytes));
    }

    static object? ReadValue(string bytes) {
        var reader = new MessagePackReader(Convert.FromHexString(bytes));
        return KestrixPropertyFormatter.Instance.Deserialize(ref reader, KestrixPropertyResolver.Options);
    }

    [Fact]
    public void Values_without_a_form_are_refused() {
        // The short forms are still readable: 05 comes back as a byte and FF as an sbyte. Empty
        // arrays share one instance, so nobody may treat the result as their own.
        Assert.Equal((byte)5, ReadValue("05"));
        Assert.Equal((sbyte)-1, ReadValue("FF"));
        Assert.Same(ReadValue("90"), ReadValue("90"));
        Assert.Equal("81A161D200000001", Convert.ToHexString(Values(new Dictionary<string, int> { ["a"] = 1 })));
        // An enum goes out as its underlying int, D2 and four bytes, and a short as D1 and two
        // bytes. The text is cut after eight bytes, in the middle of 257, which is 0101.
        Assert.Equal("D20000000393D101", Convert.ToHexString(Values((MoodOfInt)3, new short[] { 257, 0, 0 }))[..16]);
        // 810101 is a map whose key is the number 1, and keys have to be strings. D40500 below is
        // an extension of type 5, which has no meaning here.
        Assert.Throws<InvalidCastException>(() => ReadValue("810101"));
        Assert.Equal("Invalid primitive bytes.", Assert.Throws<MessagePackSerializationException>(() => ReadValue("D40500")).Message);
        Assert.Equal("Not supported primitive object resolver. type:Decimal", Assert.Throws<MessagePackSerializationException>(() => Values(1m)).Message);
    }

    enum MoodOfInt;

    // ---- declarations ----
#pragma warning disable CS0649 // nobody sets these

    sealed class BadType { [Property(2)] public char Letter; }
    /// <summary>
    /// An enum over ulong is refused, while Mood over short is accepted.
    /// </summary>
    sealed class BadEnum { [Property(2)] public Huge Value; }
    enum Huge : ulong;

    /// <summary>
    /// Gathers the callback mistakes: one parameter where five are needed, a path to a field B that
    /// does not exist, a star on an int that has no elements, and a second callback for A.
    /// </summary>
    sealed class BadCallbacks {
        [Property(2)] public int A = 0;
        [PropertyCallback("A", "B", "A.*")] void First(int tooFew) { }
        [PropertyCallback("A")] void Second(object obj, PNotify op, object old, object now, string key) { }
    }

    [Fact]
    public void Mistakes_in_declarations_are_found() {
        Assert.True(KestrixFramework.ClientRuntimePreCheck(), string.Join('\n', runtime.Log.Lines.Select(line => line.Text)));
        Assert.False(CommonRuntimeTypeChecker.CheckPropertyType(typeof(BadType)));
        Assert.False(CommonRuntimeTypeChecker.CheckPropertyType(typeof(BadEnum)));
        Assert.False(ClientRuntimeTypeChecker.CheckPropertyCallbacks(typeof(BadCallbacks)));
        foreach (string expected in new[] {
            "fieldtype `System.Char` is not supported", "should be 5, callback path: A", "found invalid property callback path: B",
            "found invalid property callback path: A.*", "found duplicate property callback path: A"
        }) Assert.True(runtime.Log.Has(expected), expected);
        // A field sent to the owning client needs a type with something for that client in it.
        // ForOthers has nothing, while ForHim and BothBits do, since 3 contains the OWN_CLIENT
        // bit; hence exactly one complaint.
        Assert.False(ServerRuntimeTypeChecker.CheckPropertyFlag(typeof(FlagHolder)));
        Assert.Equal(1, runtime.Log.Lines.Count(line => line.Text.Contains("Is Tagged With OWN_CLIENT")));
    }

    sealed class FlagHolder {
        [Property(PropertyFlag.OWN_CLIENT)] public ForOthers? Bad;
        [Property(PropertyFlag.OWN_CLIENT)] public ForHim? Good;
        [Property(PropertyFlag.OWN_CLIENT)] public BothBits? AsGood;
    }

    sealed class ForOthers : ServerObject { [Property(PropertyFlag.OTHER_CLIENTS)] public int X; }
    sealed class ForHim : ServerObject { [Property(PropertyFlag.OWN_CLIENT)] public int X; }
    sealed class BothBits : ServerObject { [Property(3)] public int X; }

    // ---- documents of servers ----

    public class House : ServerObject, ICustomTypeServer, IPropertyContainerServer, IPropertyEntityServer {
        [Property(3)] public uint Rooms;
        [Property(4)] public float Height;
        [Property(3)] public House? Annex;
        /// <summary>
        /// Climbs from parent to parent until a house has none; that one is the root.
        /// </summary>
        IPropertyContainer? IPropertyContainer.GetRootContainer() => _parent == null ? this : _parent.GetRootContainer();
    }

    sealed class Store : PropertyObject {
        [Property(PropertyFlag.PERSISTENT)] public PropertyDict<int, uint>? Counts;
        [Property(PropertyFlag.PERSISTENT)] public PropertyDict<Mood, PropertyPet>? Pets;
        [Property(PropertyFlag.PERSISTENT)] public PropertyList<PropertyDict<string, int>>? Shelves;
    }

    [Fact]
    public void Stored_dictionaries_and_lists_come_back_as_declared() {
        // Stored keys are strings whatever the declared key type: "7" becomes the int 7 and
        // "Angry" the enum value.
        Dictionary<string, object?> stored = Map(
            ("Counts", Map(("7", -1L))),
            ("Pets", Map(("Angry", Map(("Name", "Rex"))), ("Calm", null))),
            ("Shelves", new object?[] { Map(("gold", 5L)), null }));
        var store = new Store();
        IPropertyOwner? nobody = null;
        IPropertyRepo? none = null;
        store.PopulateProperties(ref stored, ref nobody, ref none, false, true, true);
        // The store has signed 64-bit numbers, so a uint comes back by wrapping: -1 becomes
        // 4294967295.
        Assert.Equal((uint.MaxValue, "Rex", 5), (store.Counts![7], store.Pets![Mood.Angry]!.Name, store.Shelves![0]!["gold"]));
        // A stored null stays as an entry without a pet; it is not dropped.
        Assert.Null(store.Pets[Mood.Calm]);
        Assert.Equal("Pets.*", store.Pets[Mood.Angry]!.GetFullFieldPath());
    }

    [Fact]
    public void Documents_go_out_and_come_back() {
        var house = new House { Rooms = 4, Height = 2.5f, Annex = new House { Rooms = uint.MaxValue } };
        var owner = new PropertyOwner(house);
        // The owner is given before the tree is set up. Afterwards the house has number 1 and its
        // annex 2.
        house.SetupMetaInfo(owner, 3, true);
        house.SetupPropertyTree(house, "", true);
        Assert.Equal((1u, 2u), (house.GetPropertyId(), house.Annex.GetPropertyId()));
        Assert.Throws<InvalidCustomTypeException>(() => house.SetupMetaInfo(null, 3, true));
        var document = new Dictionary<string, object?>();
        // The 2 is a mask on the property flags: Rooms and Annex have 3, which shares that bit,
        // while Height has 4 and stays out.
        house.RetrieveProperties(2, true, ref document);
        Assert.Equal(["Rooms", "Annex"], document.Keys);
        var annex = (Dictionary<string, object?>)document["Annex"]!;
        Assert.Equal(2u, PropertyMeta.FromMetaDict((Dictionary<string, object?>)annex["$"]!).PropertyId);

        var read = new House();
        IPropertyOwner? newOwner = new PropertyOwner(read);
        IPropertyRepo? none = null;
        // Stored as long and double, the values are brought to uint and float. Annex comes without
        // "$", so it is given a number on loading.
        Dictionary<string, object?> stored = Map(("Rooms", -1L), ("Height", 3.0), ("_id", "x"), ("Extra", 1), ("Annex", Map(("Rooms", 7L))));
        // The setting is static and would reach other tests, so it is switched off again right
        // after the read.
        PropertyUtil.SetPropertyDebug(true);
        read.PopulateProperties(ref stored, ref newOwner, ref none, false, true, true);
        PropertyUtil.SetPropertyDebug(false);
        Assert.Equal((uint.MaxValue, 3f, 7u, 1u), (read.Rooms, read.Height, read.Annex!.Rooms, read.Annex.GetPropertyId()));
        Assert.True(runtime.Log.Has("does not contain the field `Extra`"));
        // What is stored in another form is named, and only that is missing.
        (read, stored) = (new House { Rooms = 9 }, Map(("Rooms", "four"), ("Height", 4.0), ("Annex", "none")));
        // A value of the wrong kind costs just its own field: Rooms keeps 9 and Annex stays null,
        // but Height between them is still loaded.
        read.PopulateProperties(ref stored, ref newOwner, ref none, false, true, true);
        Assert.Equal((9u, 4f, null), (read.Rooms, read.Height, read.Annex));
        Assert.True(runtime.Log.Has("Rooms is left out: the store has String \"four\", where a UInt32 is wanted"));
    }
}
