using System.Runtime.CompilerServices;
using System.Runtime.InteropServices;

namespace Client.Scripts;

// What each call of a script needs of the stack, by the names of the manual but done in place: going to the library takes several times
// as long. These know how Lua 5.4 lays out its values in a 64-bit process; every new state is asked whether it still does.
static unsafe partial class Lua {
    const int TopAt = 16, SharedAt = 24, CallAt = 32;   // in a state
    const int HashAt = 12, LettersAt = 24;              // in a short text
    const int RegistryAt = 64;                          // in what all coroutines of a state share
    const int InsideAt = 32, CountAt = 10;              // what a closure and a full userdata hold, and how many values a closure does
    const int CodeAt = 24, InnerCountAt = 32, InnerAt = 72;         // in a script's function, and in its code: the functions that are written there
    const byte False = 1, True = 17, Whole = 3, Fraction = 19, OnHeap = 64, Full = OnHeap | UserData, Closure = OnHeap | 32 | Function;
    const byte Written = OnHeap | Function, ShortText = OnHeap | String, Keyed = OnHeap | Table, TypeBits = 15;

    [StructLayout(LayoutKind.Explicit, Size = 16)]
    internal struct Value {
        [FieldOffset(0)] public long Whole;
        [FieldOffset(0)] public double Fraction;
        [FieldOffset(0)] public byte* Address;
        [FieldOffset(8)] public byte Kind;
    }

    [StructLayout(LayoutKind.Explicit)]
    internal struct TableParts {
        public const byte HasHint = 0x80;

        [FieldOffset(8)] public byte Kind;
        [FieldOffset(10)] public byte Flags;            // with HasHint the length may be less than there is room for
        [FieldOffset(11)] public byte Nodes;            // as a power of two
        [FieldOffset(12)] public uint Length;
        [FieldOffset(16)] public Value* List;
        [FieldOffset(24)] public Node* First;
        [FieldOffset(32)] public Node* LastFree;
        [FieldOffset(40)] public nint Metatable;
    }

    [StructLayout(LayoutKind.Explicit, Size = 24)]
    internal struct Node {
        [FieldOffset(0)] public Value Value;
        [FieldOffset(9)] public byte KeyKind;
        [FieldOffset(12)] public int Next;
        [FieldOffset(16)] public byte* Key;
    }

    /// <summary>The parts that are read here of the library's record of a call or a function.</summary>
    [StructLayout(LayoutKind.Explicit, Size = 160)]
    internal struct Site {
        [FieldOffset(8)] byte* name;
        [FieldOffset(48)] public int Line;              // where it is; below 1 in the library
        [FieldOffset(52)] public int FirstLine;
        [FieldOffset(68)] fixed byte file[60];

        public readonly string? Name => Marshal.PtrToStringUTF8((nint)name);
        public string File { get { fixed (byte* text = file) return Marshal.PtrToStringUTF8((nint)text)!; } }
    }

    static ref Value* Top(nint s) => ref *(Value**)(s + TopAt);

    /// <summary>The function that runs. Its arguments lie behind it.</summary>
    static Value* Running(nint s) => **(Value***)(s + CallAt);

    /// <summary>None behind the last value.</summary>
    [MethodImpl(MethodImplOptions.AggressiveInlining)]
    static Value* At(nint s, int index) {
        if (index <= 0) return index > Registry ? Top(s) + index : Held(s, Registry - index);
        var at = Running(s) + index;
        return at < Top(s) ? at : null;
    }

    /// <summary>A value that the running function got when it was made.</summary>
    static Value* Held(nint s, int number) {
        var running = Running(s);
        return number > 0 && running->Kind == Closure && number <= running->Address[CountAt] ? (Value*)(running->Address + InsideAt) + number - 1 : null;
    }

    [MethodImpl(MethodImplOptions.AggressiveInlining)]
    static ref Value Add(nint s, byte kind) {
        var at = Top(s)++;
        at->Kind = kind;
        return ref *at;
    }

    // ---- the stack

    public static int lua_gettop(nint s) => (int)(Top(s) - Running(s)) - 1;

    /// <summary>Takes values from the top that nobody waits to close.</summary>
    public static void Pop(nint s, int count = 1) => Top(s) -= count;

    /// <summary>Takes all that lies above a place and that nobody waits to close.</summary>
    public static void Lower(nint s, int top) => Top(s) = Running(s) + 1 + top;

    /// <summary>The top value takes the place of another.</summary>
    public static void MoveTo(nint s, int index) {
        *At(s, index) = Top(s)[-1];
        Pop(s);
    }

    [MethodImpl(MethodImplOptions.AggressiveInlining)]
    public static int lua_type(nint s, int index) {
        var at = At(s, index);
        return at != null ? at->Kind & TypeBits : index > Registry ? None : TypeFar(s, index);
    }

    /// <summary>Where the code of a script's function lies; 0 for any other value. A module that is loaded again has its code elsewhere.</summary>
    public static nint CodeOf(nint s, int index) {
        var at = At(s, index);
        return at != null && at->Kind == Written ? *(nint*)(at->Address + CodeAt) : 0;
    }

    /// <summary>That of the functions that are written in it.</summary>
    public static ReadOnlySpan<nint> CodeIn(nint code) => new(*(void**)(code + InnerAt), *(int*)(code + InnerCountAt));

    // ---- values out of it

    [MethodImpl(MethodImplOptions.AggressiveInlining)]
    public static double lua_tonumberx(nint s, int index, int* isNumber) {
        var at = At(s, index);
        if (at == null || at->Kind != Fraction) return NumberFar(s, index, isNumber);
        if (isNumber != null) *isNumber = 1;
        return at->Fraction;
    }

    /// <summary>Not a number (NaN) for whatever is none.</summary>
    [MethodImpl(MethodImplOptions.AggressiveInlining)]
    public static double NumberAt(nint s, int index) {
        var at = At(s, index);
        return at != null && at->Kind == Fraction ? at->Fraction : OtherNumber(s, index);
    }

    static double OtherNumber(nint s, int index) {
        int isNumber;
        double value = NumberFar(s, index, &isNumber);
        return isNumber != 0 ? value : double.NaN;
    }

    [MethodImpl(MethodImplOptions.AggressiveInlining)]
    public static long lua_tointegerx(nint s, int index, int* isInteger) {
        var at = At(s, index);
        if (at == null || at->Kind != Whole) return OtherInteger(s, index, isInteger);
        if (isInteger != null) *isInteger = 1;
        return at->Whole;
    }

    static long OtherInteger(nint s, int index, int* isInteger) {
        var at = At(s, index);
        if (at == null || at->Kind != Fraction || !IsWhole(at->Fraction)) return IntegerFar(s, index, isInteger);
        if (isInteger != null) *isInteger = 1;
        return (long)at->Fraction;
    }

    static bool IsWhole(double number) => Math.Abs(number) < 1UL << 63 && (long)number == number;

    /// <summary>A number without a fraction, however it is kept.</summary>
    [MethodImpl(MethodImplOptions.AggressiveInlining)]
    public static bool IsWholeAt(nint s, int index) =>
        At(s, index) is var at && at != null && (at->Kind == Whole || at->Kind == Fraction && IsWhole(at->Fraction));

    [MethodImpl(MethodImplOptions.AggressiveInlining)]
    public static int lua_toboolean(nint s, int index) {
        var at = At(s, index);
        return at != null && at->Kind != False && (at->Kind & TypeBits) != Nil ? 1 : 0;
    }

    /// <summary>What a full userdata without values of its own holds; none for anything else.</summary>
    [MethodImpl(MethodImplOptions.AggressiveInlining)]
    public static void* HeldAt(nint s, int index) {
        var at = At(s, index);
        return at != null && at->Kind == Full ? at->Address + InsideAt : null;
    }

    /// <summary>The plain address that the running function got as its first value.</summary>
    public static nint FirstAddress(nint s) => *(nint*)(Running(s)->Address + InsideAt);

    /// <summary>What the userdata holds that the running function got as its first value.</summary>
    public static nint FirstHeld(nint s) => FirstAddress(s) + InsideAt;

    /// <summary>Each short text has one address as long as somebody has it. None for anything that isn't on the heap.</summary>
    public static nint AddressAt(nint s, int index) {
        var at = At(s, index);
        return at != null && (at->Kind & OnHeap) != 0 ? (nint)at->Address : 0;
    }

    /// <summary>Reads numbers that lie in a table under "x", "y", "z" and "w". False when it is no table, or not all are there.</summary>
    public static bool PartsAt(nint s, int index, Span<float> parts) {
        var at = At(s, index);
        if (at == null || at->Kind != Keyed || ((TableParts*)at->Address)->Nodes > 3) return false;
        var table = (TableParts*)at->Address;
        int missing = (1 << parts.Length) - 1;
        for (var node = table->First; node < table->First + (1 << table->Nodes); node++) {
            if (node->KeyKind != ShortText || node->Key[LettersAt] is < (byte)'w' or > (byte)'z' || node->Key[LettersAt + 1] != 0) continue;
            int part = node->Key[LettersAt] - 'x' & 3;       // "w" comes last
            if (part >= parts.Length) continue;
            if (node->Value.Kind == Fraction) parts[part] = (float)node->Value.Fraction;
            else if (node->Value.Kind == Whole) parts[part] = node->Value.Whole;
            else return false;
            missing &= ~(1 << part);
        }
        return missing == 0;
    }

    // ---- who was asked

    const int UpValuesAt = 32, UpValueAt = 16;          // in a function of a script, and in one of the values that it got when it was made
    const int InC = 2, StepOfUpValue = 11, StepOfTable = 12, StepOfNumber = 13, StepOfField = 14, StepOfMethod = 20;

    [StructLayout(LayoutKind.Explicit)]
    struct Frame {
        [FieldOffset(0)] public Value* Function;
        [FieldOffset(16)] public Frame* Caller;
        [FieldOffset(32)] public uint* Next;            // of a script: its next step
        [FieldOffset(62)] public ushort Status;
    }

    /// <summary>
    /// Of a table that stands behind "__index" Lua tells only that table to the function behind the table's own "__index". This puts the userdata that a
    /// script has asked in its place: the step of the script says where it lies. False when it has asked the table itself.
    /// </summary>
    [MethodImpl(MethodImplOptions.AggressiveInlining)]
    public static bool TakeAsked(nint s) {
        var frame = *(Frame**)(s + CallAt);
        var first = frame->Function + 1;
        var caller = frame->Caller;
        if ((caller->Status & InC) != 0) return false;
        uint step = caller->Next[-1], place = step >> 16 & 255;
        Value* asked;
        switch (step & 127) {
            case StepOfField or StepOfMethod or StepOfTable or StepOfNumber: asked = caller->Function + 1 + place; break;
            case StepOfUpValue: asked = *(Value**)(((byte**)(caller->Function->Address + UpValuesAt))[place] + UpValueAt); break;
            default: return false;
        }
        if (asked->Kind != Full) return asked->Kind == Keyed && asked->Address != first->Address && TakeInherited(s, *asked);
        *first = *asked;
        return true;
    }

    // A table of a script has an object behind its own "__index".
    static bool TakeInherited(nint s, Value asked) {
        int top = lua_gettop(s);
        *Top(s)++ = asked;
        for (int level = 0; level < 100 && AddressAt(s, -1) != AddressAt(s, 1) && lua_getmetatable(s, -1) != 0; level++) {
            Scripts.Push.Text(s, "__index");
            lua_rawget(s, -2);
            if (HeldAt(s, -1) != null) {
                MoveTo(s, 1);
                lua_settop(s, top);
                return true;
            }
            MoveTo(s, top + 1);
            lua_settop(s, top + 1);
            if (!IsTable(s, -1)) break;
        }
        lua_settop(s, top);
        return false;
    }

    // ---- values onto it

    static int Take(Value* to, Value* from) {
        *to = *from;
        int type = to->Kind & TypeBits;
        if (type == Nil) to->Kind = Nil;                // a free place is marked as such
        return type;
    }

    /// <summary>By a short text; the rest is for the library.</summary>
    public static int lua_rawget(nint s, int index) {
        var at = At(s, index);
        var key = Top(s) - 1;
        if (at == null || at->Kind != Keyed || key->Kind != ShortText) return FieldFar(s, index);
        var table = (TableParts*)at->Address;
        var node = table->First + (*(uint*)(key->Address + HashAt) & (1u << table->Nodes) - 1);
        while (node->Key != key->Address || node->KeyKind != ShortText) {
            if (node->Next == 0) return key->Kind = Nil;
            node += node->Next;
        }
        return Take(key, &node->Value);
    }

    /// <summary>Of what stands in the list of a table; the rest is for the library.</summary>
    [MethodImpl(MethodImplOptions.AggressiveInlining)]
    public static int lua_rawgeti(nint s, int index, long place) {
        var at = index == Registry ? (Value*)(*(nint*)(s + SharedAt) + RegistryAt) : At(s, index);
        if (at == null || at->Kind != Keyed) return ElementFar(s, index, place);
        var table = (TableParts*)at->Address;
        if ((ulong)place - 1 >= table->Length) return ElementFar(s, index, place);
        return Take(Top(s)++, table->List + place - 1);
    }

    public static void lua_pushvalue(nint s, int index) {
        var at = At(s, index);
        if (at != null) *Top(s)++ = *at; else PushFar(s, index);
    }

    /// <summary>
    /// Puts a table there with the names and the metatable of one that the registry keeps, and with these numbers under
    /// "x", "y", "z" and "w".
    /// </summary>
    public static void PushLike(nint s, int slot, ReadOnlySpan<float> parts) {
        lua_createtable(s, 0, parts.Length);
        lua_rawgeti(s, Registry, slot);
        Pop(s);
        Fill((TableParts*)Top(s)[-1].Address, (TableParts*)Top(s)->Address, parts);
    }

    // The collector needs no word of it: as long as the other one is kept, so are its names and its metatable.
    static void Fill(TableParts* table, TableParts* like, ReadOnlySpan<float> parts) {
        for (int i = 0; i < 1 << like->Nodes; i++) {
            var node = table->First + i;
            *node = like->First[i];
            if (node->KeyKind != ShortText) continue;
            node->Value.Kind = Fraction;
            node->Value.Fraction = parts[node->Key[LettersAt] - 'x' & 3];
        }
        table->LastFree = table->First + (like->LastFree - like->First);
        table->Metatable = like->Metatable;
    }

    public static void lua_pushnil(nint s) => Add(s, Nil);
    public static void lua_pushnumber(nint s, double value) => Add(s, Fraction).Fraction = value;
    public static void lua_pushinteger(nint s, long value) => Add(s, Whole).Whole = value;
    public static void lua_pushboolean(nint s, int value) => Add(s, value != 0 ? True : False);

    // ---- the library's own, for all that the above leave out

    [DllImport(library, EntryPoint = "lua_type"), SuppressGCTransition] static extern int TypeFar(nint s, int index);
    [DllImport(library, EntryPoint = "lua_tonumberx"), SuppressGCTransition] static extern double NumberFar(nint s, int index, int* isNumber);
    [DllImport(library, EntryPoint = "lua_tointegerx"), SuppressGCTransition] static extern long IntegerFar(nint s, int index, int* isInteger);
    [DllImport(library, EntryPoint = "lua_pushvalue"), SuppressGCTransition] static extern void PushFar(nint s, int index);
    [DllImport(library, EntryPoint = "lua_rawget"), SuppressGCTransition] static extern int FieldFar(nint s, int index);
    [DllImport(library, EntryPoint = "lua_rawgeti"), SuppressGCTransition] static extern int ElementFar(nint s, int index, long place);
    [DllImport(library, EntryPoint = "lua_gettop"), SuppressGCTransition] static extern int TopFar(nint s);

    /// <summary>Throws when the library lays out its values differently. Leaves the stack as it was.</summary>
    public static void CheckLayout(nint s) {
        int top = TopFar(s);
        bool isKnown = lua_version(s) == 504 && lua_gettop(s) == top;
        if (isKnown) {
            lua_pushnumber(s, 0.5);
            lua_pushinteger(s, -7);
            lua_pushboolean(s, 1);
            lua_pushnil(s);
            void* held = lua_newuserdatauv(s, 8, 0);
            isKnown = TopFar(s) == top + 5
                && NumberFar(s, top + 1, null) == 0.5 && IntegerFar(s, top + 2, null) == -7
                && lua_tonumberx(s, top + 1, null) == 0.5 && lua_tointegerx(s, -4, null) == -7
                && TypeFar(s, -3) == Boolean && lua_toboolean(s, -3) == 1 && TypeFar(s, -2) == Nil && HeldAt(s, -1) == held;
            lua_createtable(s, 1, 0);
            lua_pushvalue(s, -2);
            lua_rawseti(s, -2, 1);
            lua_rawgeti(s, -1, 1);
            isKnown = isKnown && HeldAt(s, -1) == held;
            lua_rawgeti(s, Registry, Globals);
            isKnown = isKnown && ElementFar(s, Registry, Globals) == Table && lua_rawequal(s, -1, -2) != 0;
            foreach (var (i, letter) in "xyzw".Index()) {
                Scripts.Push.Text(s, letter.ToString());
                lua_pushinteger(s, i);
                lua_rawset(s, top + 6);
            }
            Scripts.Push.Text(s, "z");
            Span<float> parts = stackalloc float[4];
            isKnown = isKnown && lua_rawget(s, top + 6) == Number && lua_tointegerx(s, -1, null) == 2 && PartsAt(s, top + 6, parts) && parts is [0, 1, 2, 3];
            isKnown = isKnown && CanFill(s, top + 6);
            lua_settop(s, top);
        }
        if (!isKnown || !FindsAsked(s) || !KnowsSites(s) || !KnowsCode(s)) throw new NotSupportedException("This Lua library lays out its values differently");
    }

    // A table that was filled takes further names, and has the metatable.
    static bool CanFill(nint s, int like) {
        lua_pushvalue(s, like);
        lua_setmetatable(s, like);
        lua_createtable(s, 0, 4);
        Fill((TableParts*)At(s, -1)->Address, (TableParts*)At(s, like)->Address, [5, 6, 7, 8]);
        bool isFilled = lua_getmetatable(s, -1) != 0 && lua_rawequal(s, -1, like) != 0;
        Pop(s);
        for (int i = 0; i < 5; i++) {
            Scripts.Push.Text(s, "abcde"[i].ToString());
            lua_pushinteger(s, i);
            lua_rawset(s, -3);
        }
        for (int i = 0; i < 9; i++) {
            Scripts.Push.Text(s, "abcdexyzw"[i].ToString());
            isFilled = isFilled && FieldFar(s, -2) == Number && NumberFar(s, -1, null) == i;
            Pop(s);
        }
        return isFilled;
    }

    // Asks a userdata in each way that a script can.
    static bool FindsAsked(nint s) {
        int top = lua_gettop(s);
        var asks = "local o, k, i = ... local function up() return o.a == o end "u8
            + "return o.a == o and o[k] == o and o[1] == o and o[i] == o and up() and o:b() == o and i.a == o"u8;
        fixed (byte* code = asks, name = "=\0"u8)
            if (luaL_loadbufferx(s, code, (nuint)asks.Length, name, null) != 0) return false;
        lua_newuserdatauv(s, 8, 0);
        lua_createtable(s, 0, 2);
        SetFunction("__call");
        Scripts.Push.Text(s, "__index");
        lua_createtable(s, 0, 0);
        lua_createtable(s, 0, 1);
        SetFunction("__index");
        lua_setmetatable(s, -2);
        lua_rawset(s, -3);
        lua_setmetatable(s, -2);
        Scripts.Push.Text(s, "k");
        lua_createtable(s, 0, 0);                       // asks the userdata itself
        lua_createtable(s, 0, 1);
        Scripts.Push.Text(s, "__index");
        lua_pushvalue(s, top + 2);
        lua_rawset(s, -3);
        lua_setmetatable(s, -2);
        bool finds = lua_pcallk(s, 3, 1, 0, 0, 0) == 0 && lua_toboolean(s, -1) != 0;
        lua_settop(s, top);
        return finds;

        void SetFunction(string name) {
            Scripts.Push.Text(s, name);
            lua_pushcclosure(s, &GiveAsked, 0);
            lua_rawset(s, -3);
        }
    }

    // A function in the second line asks in the third one where it is.
    static bool KnowsSites(nint s) {
        int top = lua_gettop(s);
        var asks = "local isKnown = ...\nlocal function ask()\n return (isKnown())\nend\nreturn (ask())"u8;
        fixed (byte* code = asks, name = "=sites\0"u8)
            if (luaL_loadbufferx(s, code, (nuint)asks.Length, name, null) != 0) return false;
        lua_pushcclosure(s, &IsKnownSite, 0);
        bool knows = lua_pcallk(s, 1, 1, 0, 0, 0) == 0 && lua_toboolean(s, -1) != 0;
        lua_settop(s, top);
        return knows;
    }

    // A function gives the second one of those that are written in it.
    static bool KnowsCode(nint s) {
        int top = lua_gettop(s);
        var gives = "local function first() end\nreturn function() end"u8;
        fixed (byte* code = gives, name = "=code\0"u8)
            if (luaL_loadbufferx(s, code, (nuint)gives.Length, name, null) != 0) return false;
        lua_pushvalue(s, -1);
        bool knows = lua_pcallk(s, 0, 1, 0, 0, 0) == 0 && CodeIn(CodeOf(s, -2)) is [not 0, var second] && second == CodeOf(s, -1) && CodeIn(second).IsEmpty;
        lua_settop(s, top);
        return knows;
    }

    [UnmanagedCallersOnly(CallConvs = [typeof(CallConvCdecl)])]
    static int IsKnownSite(nint s) {
        Site site;
        bool isThere = lua_getstack(s, 1, &site) != 0;
        fixed (byte* what = "nSl\0"u8) if (isThere) lua_getinfo(s, what, &site);
        lua_pushboolean(s, isThere && site is { Line: 3, FirstLine: 2, Name: "ask", File: "sites" } ? 1 : 0);
        return 1;
    }

    [UnmanagedCallersOnly(CallConvs = [typeof(CallConvCdecl)])]
    static int GiveAsked(nint s) {
        if (IsTable(s, 1)) TakeAsked(s);
        lua_pushvalue(s, 1);
        return 1;
    }
}
