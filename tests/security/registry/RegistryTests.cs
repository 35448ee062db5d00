/*
 * Checks the binary record of registered names, the plan that says which names leave it, and the
 * step that carries the plan out. Plan sorts names into lists, Apply writes them through a
 * registry and a store, and both are driven here with in-memory fakes. The store must hold the
 * names before the registry saves, and is emptied after the saved bytes were read back and
 * matched. The last test covers a record whose replacement stopped halfway.
 */
using Tq5.Security;

namespace Security.Tests;

/// <summary>The record of patched files: names leave it without being lost on the way.</summary>
public sealed class RegistryTests {
    /// <summary>
    /// A record is a 4-byte little-endian count, then for each entry a 2-byte little-endian length
    /// and that many ASCII bytes: "01000000 0100 61" is one entry of length 1, "a". A count that is
    /// too large, even ffffffff, shows up where the bytes run out, here at entry 1, after entry 0
    /// was read.
    /// </summary>
    [Theory]
    [InlineData("00000000", "")]
    [InlineData("01000000 0100 61", "a")]
    [InlineData("0100", "shorter than the 4-byte count")]
    [InlineData("02000000 0100 61", "truncated length at entry 1")]
    [InlineData("ffffffff 0100 61", "truncated length at entry 1")]
    [InlineData("01000000 0200 61", "truncated name at entry 0")]
    [InlineData("01000000 0000", "empty name at entry 0")]
    [InlineData("01000000 0100 80", "non-ASCII byte at entry 0")]
    [InlineData("02000000 0100 61 0100 61", "duplicate entry 1")]
    [InlineData("01000000 0100 61 00", "trailing bytes after 1 entries")]
    public void A_damaged_record_gives_no_names(string hex, string result) {
        bool isRead = PatchRegistryFile.TryParse(Convert.FromHexString(hex.Replace(" ", "")), out var names, out string error);
        // One column serves both outcomes: the names joined by spaces when the record is read, the
        // error text when it isn't.
        Assert.Equal(result, isRead ? string.Join(' ', names) : error);
        // What was read must encode to the very same bytes, and a failed read must hand out no
        // names, not even those before the damage.
        if (isRead) Assert.Equal(hex.Replace(" ", ""), Convert.ToHexStringLower(PatchRegistryFile.Encode(names)));
        else Assert.Empty(names);
    }

    /// <summary>
    /// Keeps memory (Names) and disk (File) apart, so a test can make them disagree. Both start
    /// from the same constructor names.
    /// </summary>
    sealed class Registry(params string[] names) : IPatchRegistry {
        public readonly HashSet<string> Names = [.. names];
        public byte[]? File = PatchRegistryFile.Encode(names);
        public Action? Saving;

        public void Add(string name) => Names.Add(name);
        public void Remove(string name) => Names.Remove(name);
        public byte[]? ReadRegistryFile() => File;
        public bool Save() {
            // The hook runs before File is replaced: if it throws, the old bytes stay, and if it
            // changes Names, the changed set is what gets written.
            Saving?.Invoke();
            File = PatchRegistryFile.Encode(Names);
            return true;
        }
    }

    sealed class Store : IRetirementStore {
        public List<string> Names = [];
        public IReadOnlyList<string> Load() => Names;
        /// <summary>
        /// Implemented explicitly because a class can't declare a member with its own name. The
        /// list is copied, so later changes to the caller's list don't reach it.
        /// </summary>
        void IRetirementStore.Store(IReadOnlyList<string> names) => Names = [.. names];
        public void Clear() => Names = [];
    }

    /// <summary>
    /// A check result whose manifest has two members, town.lua and wood.lua, and which reports the
    /// given names as deleted.
    /// </summary>
    static PatchLayerCheckResult Checked(params string[] deleted) {
        var result = new PatchLayerCheckResult { Manifest = new("1.1.3", 1, 1, 3, [new("town.lua", 1, "", []), new("wood.lua", 1, "", [])], []) };
        result.Deleted.AddRange(deleted);
        return result;
    }

    [Fact]
    public void Names_without_a_file_leave_and_members_stay() {
        string[] names = ["town.lua", "TOWN.lua", "wood.lua", "gone.lua", "here.lua", "../evil", "Version.txt", "tq5-patch-manifest.json"];
        var plan = RegistryRetirement.Plan(Checked("deleted.lua", "!link!/x"), names,
            static name => name == "here.lua", ["town.lua"], "/patch", ["left.lua", "wood.lua"]);
        // deleted.lua comes from the check and left.lua from the remembered names; gone.lua is
        // neither a member nor present. TOWN.lua stays out because it differs from a member just
        // in case, here.lua because the callback finds it, and the link marker is dropped.
        // Malformed names are retired too.
        Assert.Equal(["deleted.lua", "left.lua", "gone.lua", "../evil", "Version.txt"], plan.Retire);
        Assert.Equal(["../evil", "Version.txt"], plan.Malformed);
        // wood.lua is among the remembered names, but it is a manifest member, so it is kept
        // instead of retired.
        Assert.Equal(["wood.lua"], plan.KeepRegistered);
        // Without a check result nothing is planned, although the same names are passed.
        Assert.False(RegistryRetirement.Plan(null, names, null, null, "/patch", null).Any);
    }

    [Fact]
    public void A_retirement_is_remembered_until_the_record_was_read_back() {
        var plan = RegistryRetirement.Plan(Checked("gone.lua"), ["town.lua", "gone.lua"], null, ["town.lua"], "/patch", null);
        var store = new Store();

        // The program ends while it saves: the next start knows what is left to do.
        var registry = new Registry("town.lua", "gone.lua");
        // By the time of saving the store must already hold the name. The exception doesn't leave
        // Apply; it comes back as Saved being false.
        registry.Saving = () => { Assert.Equal(["gone.lua"], store.Names); throw new IOException("the disk is full"); };
        Assert.False(RegistryRetirement.Apply(registry, plan, store, null).Saved);
        Assert.Equal(["gone.lua"], store.Names);

        // Names were lost in memory: what lies on the disk decides.
        registry = new Registry("town.lua", "gone.lua", "wood.lua");
        // Memory is now empty while File still has three names. Apply must take the three from
        // File, drop gone.lua and write the other two, hence "2 entries".
        registry.Names.Clear();
        plan = RegistryRetirement.Plan(Checked(), null, null, null, "/patch", store.Load());
        var done = RegistryRetirement.Apply(registry, plan, store, null);
        Assert.Equal((1, true, "2 entries equal the expected set"), (done.Retired, done.Saved, done.Receipt));
        Assert.Empty(store.Names);

        // Somebody else writes at the same time.
        registry = new Registry("town.lua", "gone.lua");
        // Removes town.lua after Apply has prepared the set but before it is encoded, so the
        // read-back finds one name missing and the store keeps its entry for another try.
        registry.Saving = () => registry.Names.Remove("town.lua");
        done = RegistryRetirement.Apply(registry, RegistryRetirement.Plan(Checked("gone.lua"), null, null, null, "/patch", null), store, null);
        Assert.Equal((false, "registry differs from expected: lost 1 [town.lua], unexpected 0 []"), (done.Saved, done.Receipt));
        Assert.Equal(["gone.lua"], store.Names);

        // A record that can't be read isn't written over.
        registry = new Registry { File = [1] };
        // A single byte is shorter than the 4-byte count, so reading File fails and Save must not
        // be reached.
        registry.Saving = static () => Assert.Fail("it was saved");
        Assert.False(RegistryRetirement.Apply(registry, plan, store, null).Saved);
        Assert.Equal(["gone.lua"], store.Names);
    }

    [Theory]
    [InlineData(true, true, false, "old")]
    [InlineData(false, false, false, null)]
    [InlineData(false, true, true, "new")]
    public void A_record_whose_replacement_was_cut_off_comes_back(bool hasOld, bool hasNew, bool isInterrupted, string? left) {
        var files = new Dictionary<string, string>();
        if (hasOld) files["patched.data"] = "old";
        if (hasNew) files["patched.data.tmp"] = "new";
        // The reader returns a well-formed record for whatever path it gets, so "old" and "new"
        // merely tell which file ended up under the final name. The temporary file moves there
        // just when the final one is missing.
        Assert.Equal(isInterrupted, RegistryRecovery.RestoreInterruptedReplace("patched.data", files.ContainsKey, static _ => PatchRegistryFile.Encode(["a"]),
            (from, to) => { files[to] = files[from]; files.Remove(from); }, static _ => { }));
        Assert.Equal(left, files.GetValueOrDefault("patched.data"));
    }
}
