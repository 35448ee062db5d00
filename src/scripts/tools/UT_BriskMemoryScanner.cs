/*
 * Turns what a Lua state holds into a tree of XML nodes whose sizes are estimates. ScanAndSave has
 * ScanRegistry build the document and then puts it on the disk. ExpandTable and ExpandFunction
 * read one object and hand what they find to AddTable, AddFunction or AddLeaf. These write a node,
 * and what can be opened goes through Enqueue into the next level, which ExpandLevels works off.
 * Only when the tree is complete do Total and then Sort go through it. Queues, maps, counters and
 * the document are fields, so an instance can do one scan at a time.
 */
using System.Globalization;
using System.Runtime.InteropServices;
using System.Text;
using System.Xml;
using Client.Scripts;
using Engine;
using static Client.Scripts.Lua;

namespace BriskMemoryAnalyzer;

/// <summary>
/// Walks from the registry through all tables and functions, level by level, and makes an XML tree of them with estimated
/// sizes. What is reached again is written as a reference. While no script runs; main thread.
/// </summary>
public sealed unsafe class UT_BriskMemoryScanner {
    /// <summary>
    /// The first five are bytes that the estimate adds up; Lua is not asked for real sizes.
    /// LongestText is the number of characters that a report shows of a text, and doesn't change
    /// its counted size.
    /// </summary>
    const int TableBytes = 56, EntryBytes = 32, FunctionBytes = 532, UpvalueBytes = 8, TextBytes = 33, LongestText = 50;

    /// <summary>
    /// LuaRef is a slot in the table at "waiting" and has to be given back once, by ExpandLevels or
    /// by Release. ParentElement is the node of the queued object itself, which receives its
    /// contents. Name serves only the log.
    /// </summary>
    readonly record struct BfsQueueItem(int LuaRef, XmlElement ParentElement, int Depth, string Path, string Name, bool IsFunction);

    /// <summary>The scan ends with this, and writes nothing.</summary>
    sealed class LimitException(string message) : Exception(message);

    /// <summary>
    /// Indexed by the type number that lua_type returns, from nil as 0 to thread as 8, so the order
    /// must stay that of Lua's constants.
    /// </summary>
    static readonly string[] typeNames = [
        "LUA_TNIL", "LUA_TBOOLEAN", "LUA_TLIGHTUSERDATA", "LUA_TNUMBER", "LUA_TSTRING",
        "LUA_TTABLE", "LUA_TFUNCTION", "LUA_TUSERDATA", "LUA_TTHREAD",
    ];

    /// <summary>
    /// Keyed by the address of the object. Tables and functions share the depth and path maps; the
    /// two maps of counts know only tables.
    /// </summary>
    readonly Dictionary<nint, int> m_kVisitedDepth = [], m_kVisitedCount = [], m_kTableCount = [];
    readonly Dictionary<nint, string> m_kVisitedPath = [];
    /// <summary>
    /// ExpandLevels empties the first while Enqueue fills the second; then they change places.
    /// </summary>
    Queue<BfsQueueItem> m_kCurrentLevel = [], m_kNextLevel = [];
    /// <summary>
    /// Reopened tables count again in the total. Only TableReference raises the other two, so
    /// references to functions are not in them.
    /// </summary>
    int m_iTotalObjects, m_iCircularRefCount, m_iRefCount;
    long m_lTotalSize;
    XmlDocument document = new();
    nint s;
    int waiting;                                        // where on the stack the table lies that holds what is queued

    /// <summary>The deepest level that is still opened.</summary>
    public int MaxDepth { get; set; } = 100;
    /// <summary>The scan stops at so many.</summary>
    public int MaxObjects { get; set; } = 100_000_000;
    /// <summary>Opens a table a second time when it is reached again.</summary>
    public bool AllowDuplicateCount { get; set; }
    /// <summary>Hears how far it is.</summary>
    public Action<string>? OnLog { get; set; }

    /// <summary>
    /// These four are set at the end of a scan. One that breaks off leaves them at 0, and one
    /// refused for a missing or closed environment leaves those of the scan before.
    /// </summary>
    public int TotalObjects { get; private set; }
    public long TotalSize { get; private set; }
    public int CircularRefCount { get; private set; }
    public int RefCount { get; private set; }

    public void ScanAndSave(LuaEnv? luaEnv, string outputPath) {
        if (ScanRegistry(luaEnv) is not { } result) return;
        if (Path.GetDirectoryName(outputPath) is { Length: > 0 } folder) Directory.CreateDirectory(folder);
        // The report is written beside its target and takes its place only when it is complete and
        // closed.
        string partial = outputPath + ".partial";       // a full disk leaves no half report
        try {
            var form = new XmlWriterSettings { Indent = true, IndentChars = "  ", Encoding = new UTF8Encoding(false) };
            using (var file = new FileStream(partial, OwnerOnly()))
            using (var writer = XmlWriter.Create(file, form)) result.Save(writer);
            // Both streams are disposed by now, so everything is written out. Deleting afterwards
            // does no harm when the file is gone, since File.Delete accepts a missing file.
            WholeFile.Replace(partial, outputPath);
        } finally { File.Delete(partial); }
        OnLog.Tell("✓ 已保存到: " + outputPath);
    }

    // Every text that scripts hold stands in it, also what nobody else on this machine may know.
    static FileStreamOptions OwnerOnly() {
        var options = new FileStreamOptions { Mode = FileMode.Create, Access = FileAccess.Write };
        // Setting UnixCreateMode throws on Windows, hence the question first.
        if (!OperatingSystem.IsWindows()) options.UnixCreateMode = UnixFileMode.UserRead | UnixFileMode.UserWrite;
        return options;
    }

    /// <summary>
    /// Gives null only for a missing or closed environment. When the registry can't be had, the
    /// document holds just its root. Exceptions that end the walk pass to the caller, after the
    /// stack is restored.
    /// </summary>
    public XmlDocument? ScanRegistry(LuaEnv? luaEnv) {
        if (luaEnv is null or { IsClosed: true }) { OnLog.Tell("LuaEnv为空"); return null; }
        s = luaEnv.State;
        // Addresses from an earlier scan may belong to other objects by now and would turn new
        // ones into references.
        foreach (var map in (Dictionary<nint, int>[])[m_kVisitedDepth, m_kVisitedCount, m_kTableCount]) map.Clear();
        m_kVisitedPath.Clear();
        (m_iTotalObjects, m_lTotalSize, m_iCircularRefCount, m_iRefCount) = (0, 0, 0, 0);
        (TotalObjects, TotalSize, CircularRefCount, RefCount) = (0, 0, 0, 0);
        OnLog.Tell("开始扫描Lua Registry...");

        document = new();
        document.AppendChild(document.CreateXmlDeclaration("1.0", "UTF-8", null));
        var root = document.CreateElement("FullHeapAnalysis");
        document.AppendChild(root);
        string now = DateTime.Now.ToString("yyyy-MM-dd HH:mm:ss", CultureInfo.InvariantCulture);
        Set(root, ("source", "Brisk Memory Analyzer"), ("timestamp", now), ("luaVersion", "5.3/5.4"));

        // The scan leaves the stack as high as it was, however it ends.
        int height = lua_gettop(s);
        try {
            lua_checkstack(s, 20);
            lua_createtable(s, 0, 0);
            // An absolute index, because the stack grows above this table during the walk. The
            // table also keeps queued values from being collected until their turn.
            waiting = lua_gettop(s);
            lua_pushvalue(s, Registry);
            if (lua_type(s, -1) != Table) OnLog.Tell("    ⚠️ 无法获取Registry");
            else {
                nint address = lua_topointer(s, -1);
                var registry = document.CreateElement("Object");
                Set(registry, ("name", "Registry"), ("type", "LuaTable"), ("hash", Text(address)), ("isStatic", "true"), ("depth", "0"));
                (m_kVisitedDepth[address], m_kVisitedPath[address]) = (0, "Registry");
                // The registry is opened directly, without the queue, and so isn't counted as an
                // object. Its finds land in the next level, which the swap below makes the current
                // one.
                ExpandTable(-1, registry, 0, "Registry");
                (m_kCurrentLevel, m_kNextLevel) = (m_kNextLevel, m_kCurrentLevel);
                ExpandLevels();
                // Sizes are known only after all levels are opened. Total writes the sums of the
                // nodes below; that of the registry itself is set here.
                long total = Total(registry);
                Set(registry, ("totalSize", Text(total)), ("totalSizeFormatted", Formatted(total)));
                OnLog.Tell("  排序子节点...");
                // Has to follow Total, as it orders by the sums that Total has written.
                Sort(registry);
                OnLog.Tell("  ✓ 完成，总大小: " + Formatted(total));
                root.AppendChild(registry);
            }
        } finally {
            // Entries are left only when the walk broke off. They must be released before the
            // stack is cut, which drops the table their slots are in, and the queues must be empty
            // for the next scan.
            if (m_kCurrentLevel.Count + m_kNextLevel.Count > 0) Release();
            lua_settop(s, height);
        }
        (TotalObjects, TotalSize, CircularRefCount, RefCount) = (m_iTotalObjects, m_lTotalSize, m_iCircularRefCount, m_iRefCount);
        OnLog.Tell($"扫描完成: {TotalObjects}个对象, {Formatted(TotalSize)}, {CircularRefCount}个循环引用, {RefCount}个引用");
        return document;
    }

    // ---- level by level ----

    void ExpandLevels() {
        for (int level = 0; m_kCurrentLevel.Count > 0; level++) {
            // Level 0 opens what lies at depth 1. With a MaxDepth of 2, depths 1 to 3 are opened,
            // and anything waiting at depth 4 ends the scan.
            if (level > MaxDepth) throw new LimitException($"达到最大深度限制: {MaxDepth}，扫描未完成。请增加MaxDepth参数或检查是否存在过深的嵌套结构。");
            OnLog.Tell($"  处理深度 {level}，对象数: {m_kCurrentLevel.Count}");
            while (m_kCurrentLevel.Count > 0) {
                // Checked before the item is taken out, so that on an exception it is still in the
                // queue and Release gives its slot back.
                CheckLimit();
                var item = m_kCurrentLevel.Dequeue();
                int height = lua_gettop(s);
                lua_rawgeti(s, waiting, item.LuaRef);
                try {
                    if (item.IsFunction) ExpandFunction(-1, item.ParentElement, item.Depth, item.Path);
                    else ExpandTable(-1, item.ParentElement, item.Depth, item.Path);
                } catch (Exception e) {
                    OnLog.Tell($"    ⚠️ 展开对象失败 [{item.Name}]: {e.Message}");
                } finally {
                    // Runs after a failure too: the item has left the queue, so nothing else would
                    // free its slot.
                    lua_settop(s, height);
                    luaL_unref(s, waiting, item.LuaRef);
                }
            }
            (m_kCurrentLevel, m_kNextLevel) = (m_kNextLevel, m_kCurrentLevel);
        }
    }

    /// <summary>
    /// Looks at the number before an entry is handled, so the limit can be passed slightly: at 9 of
    /// 10, an entry with a new table as key and another as value leads to 11.
    /// </summary>
    void CheckLimit() {
        if (m_iTotalObjects >= MaxObjects) throw new LimitException($"达到最大对象数量限制: {MaxObjects}，扫描未完成。请增加MaxObjects参数。");
    }

    void Release() {
        foreach (var queue in (Queue<BfsQueueItem>[])[m_kCurrentLevel, m_kNextLevel])
            while (queue.TryDequeue(out var item)) luaL_unref(s, waiting, item.LuaRef);
        OnLog.Tell("    ✓ 清理BFS队列中的所有Lua引用");
    }

    // The value at an index is opened with the next level. It isn't kept in the registry, which must not grow while it is walked.
    void Enqueue(int index, XmlElement element, int depth, string path, string name, bool isFunction) {
        // luaL_ref takes the copy off the stack again, so the caller's indexes still hold
        // afterwards.
        lua_pushvalue(s, index);
        m_kNextLevel.Enqueue(new(luaL_ref(s, waiting), element, depth, path, name, isFunction));
    }

    // ---- tables ----

    void ExpandTable(int index, XmlElement element, int depth, string path) {
        // A relative index would point elsewhere as soon as the key and value are pushed.
        index = lua_absindex(s, index);
        nint table = lua_topointer(s, index);
        int count = 0, below = depth + 1;
        lua_checkstack(s, 10);
        lua_pushnil(s);
        while (lua_next(s, index) != 0) {
            count++;
            CheckLimit();
            // Key and value are both on the stack here, at -2 and -1, where the calls below expect
            // them.
            int height = lua_gettop(s);
            try {
                int keyType = lua_type(s, -2), valueType = lua_type(s, -1);
                bool isComplex = keyType is Table or Function;
                string name = isComplex ? $"[KEY:0x{lua_topointer(s, -2):X}]" : KeyName(keyType, valueType), at = path + "." + name;
                // The key goes first: a new table that is both key and value is opened as the key,
                // and the value then counts as met again.
                if (isComplex) ExpandKey(keyType, element, name, below, at);
                if (valueType == Table) AddTable(-1, element, name, below, at, ("keyType", typeNames[keyType]));
                else if (valueType == Function) AddFunction(-1, element, name, below, at, ("keyType", typeNames[keyType]));
                else AddLeaf(-1, valueType, element, name, typeNames[keyType]);
            } catch (Exception e) when (e is not LimitException) {
                // Brings key and value back to the top, so one bad entry costs a node named
                // "[Error]" and the traversal goes on. The limit isn't caught here.
                lua_settop(s, height);
                Add(element, ("name", "[Error]"), ("type", "Error"),
                    ("size", "0"), ("totalSize", "0"), ("totalSizeFormatted", "0 B"), ("value", Clean(e.Message)));
            }
            // Drops the value and keeps the key, from which lua_next finds the next entry.
            lua_settop(s, height - 1);
        }
        // 3 entries give 56 + 3 * 32 = 152 bytes. What the entries hold is counted at their own
        // nodes, and a metatable is no entry.
        long size = TableBytes + (long)EntryBytes * count;
        Set(element, ("count", Text(count)), ("shallowSize", Text(size)));
        m_lTotalSize += size;
        // Known only after the walk through the table, so a reference written earlier has no
        // count.
        m_kTableCount[table] = count;

        // Nothing is pushed when there is no metatable. One already met becomes a reference even
        // with AllowDuplicateCount.
        if (lua_getmetatable(s, index) == 0) return;
        if (m_kVisitedDepth.ContainsKey(lua_topointer(s, -1))) TableReference(-1, element, "__metatable", below);
        else OpenTable(-1, element, "__metatable", below, path + ".__metatable");
        Pop(s);
    }

    void AddTable(int index, XmlElement element, string name, int depth, string path, params (string, string)[] own) {
        nint address = lua_topointer(s, index);
        if (!m_kVisitedDepth.ContainsKey(address)) {
            m_kVisitedCount[address] = 1;
            // A table first met as a metatable or an upvalue has no visit count; the default of 1
            // below treats it as seen once.
            OpenTable(index, element, name, depth, path, own);
        } else if (AllowDuplicateCount && m_kVisitedCount.GetValueOrDefault(address, 1) is var seen && seen <= 1) {
            // After the second opening the count is 2 and further meetings give references, so
            // tables that hold each other can't keep the scan going forever.
            m_kVisitedCount[address] = seen + 1;
            OpenTable(index, element, name, depth, path, own);
        } else {
            var reference = TableReference(index, element, name, depth);
            Set(reference, own);
            if (AllowDuplicateCount) Set(reference, ("visitCount", Text(m_kVisitedCount.GetValueOrDefault(address, 1))));
        }
    }

    void OpenTable(int index, XmlElement element, string name, int depth, string path, params (string, string)[] own) {
        nint address = lua_topointer(s, index);
        // Noted when queued, not when opened, so a table met twice before its turn isn't queued
        // twice by accident. TryAdd keeps the first depth and path when a table is opened again.
        m_kVisitedDepth.TryAdd(address, depth);
        m_kVisitedPath.TryAdd(address, path);
        m_iTotalObjects++;
        var node = Add(element, ("name", name), ("type", "LuaTable"), ("hash", Text(address)), ("depth", Text(depth)));
        Set(node, own);
        Enqueue(index, node, depth, path, name, false);
    }

    // Met first on an upper level: a reference. On this one or below: a circle.
    XmlElement TableReference(int index, XmlElement element, string name, int depth) {
        nint address = lua_topointer(s, index);
        // The table must have been met before, or this throws; callers ask m_kVisitedDepth first.
        int first = m_kVisitedDepth[address];
        var node = Add(element, ("name", name), ("type", "LuaTable"), ("totalSize", "0"), ("totalSizeFormatted", "0 B"));
        if (m_kTableCount.TryGetValue(address, out int count)) Set(node, ("count", Text(count)));
        // First at depth 2 and now at 5 gives "ref" with a refDepth of 2; first at 2 and now at 2
        // gives "circular".
        if (first < depth) { Set(node, ("ref", "true"), ("refHash", Text(address)), ("refDepth", Text(first))); m_iRefCount++; }
        else { Set(node, ("circular", "true"), ("refHash", Text(address))); m_iCircularRefCount++; }
        Set(node, ("refPath", m_kVisitedPath[address]));
        return node;
    }

    // A table or function that is a key has a node of its own, beside that of its value.
    void ExpandKey(int type, XmlElement element, string name, int depth, string path) {
        // The key lies at -2, below its value.
        if (type == Function) { AddFunction(-2, element, name, depth, path, ("dicRole", "key"), ("keyType", "LUA_TFUNCTION")); return; }
        nint address = lua_topointer(s, -2);
        (string, string)[] role = [("dicRole", "key"), ("keyType", "LUA_TTABLE")];
        if (!m_kVisitedDepth.ContainsKey(address)) {
            m_kVisitedCount[address] = 1;
            OpenTable(-2, element, name, depth, path, role);
        } else if (AllowDuplicateCount && m_kVisitedCount.TryGetValue(address, out int seen) && seen <= 1) {
            // Unlike AddTable, this needs a count to be there: a table met so far only as a
            // metatable or upvalue gets a reference.
            m_kVisitedCount[address] = seen + 1;
            OpenTable(-2, element, name, depth, path, role);
        } else {
            var reference = TableReference(-2, element, name, depth);
            Set(reference, role);
            if (m_kVisitedCount.TryGetValue(address, out seen)) Set(reference, ("visitCount", Text(seen)));
        }
    }

    // ---- functions ----

    void AddFunction(int index, XmlElement element, string name, int depth, string path, params (string, string)[] own) {
        nint address = lua_topointer(s, index);
        // A function is opened once, whatever AllowDuplicateCount says, and a repeated one is
        // marked "ref" at any depth.
        if (m_kVisitedDepth.TryGetValue(address, out int first)) {
            var reference = Add(element, ("name", name), ("type", "LuaFunction"));
            Set(reference, own);
            Set(reference, ("ref", "true"), ("refHash", Text(address)), ("refDepth", Text(first)), ("refPath", m_kVisitedPath[address]),
                ("totalSize", "0"), ("totalSizeFormatted", "0 B"));
            return;
        }
        (m_kVisitedDepth[address], m_kVisitedPath[address]) = (depth, path);
        m_iTotalObjects++;
        var node = Add(element, ("name", name), ("type", "LuaFunction"), ("depth", Text(depth)));
        Set(node, own);
        Enqueue(index, node, depth, path, name, true);
    }

    void ExpandFunction(int index, XmlElement element, int depth, string path) {
        index = lua_absindex(s, index);
        long size = FunctionBytes, leaves = 0;
        int n = 1, below = depth + 1;
        lua_checkstack(s, 10);
        // lua_getupvalue pushes the value and returns its name, or pushes nothing and returns null
        // after the last one. Each one found adds its 8 bytes, even if it holds nil and gets no
        // node.
        for (byte* name; (name = lua_getupvalue(s, index, n)) != null; n++, size += UpvalueBytes) {
            int height = lua_gettop(s);
            try {
                // The number keeps titles apart, since the upvalues of C functions have empty
                // names.
                string plain = Clean(Marshal.PtrToStringUTF8((nint)name) ?? ""), title = $"upvalue[{n}]:{plain}", at = $"{path}.upvalue[{n}]:{plain}";
                int type = lua_type(s, -1);
                if (type == Table) {
                    if (m_kVisitedDepth.ContainsKey(lua_topointer(s, -1))) TableReference(-1, element, title, below);
                    else OpenTable(-1, element, title, below, at);
                } else if (type == Function) AddFunction(-1, element, title, below, at);
                else if (AddLeaf(-1, type, element, title, null) is { } leaf) leaves += Size(leaf, "totalSize", "size");
            } catch (Exception e) when (e is not LimitException) {
                Add(element, ("name", $"upvalue[{n}]"), ("type", "Error"),
                    ("size", "0"), ("totalSize", "0"), ("totalSizeFormatted", "0 B"), ("value", $"[Error: {Clean(e.Message)}]"));
            }
            // The height was taken with the value on the stack, so one less removes it, after an
            // error as well.
            lua_settop(s, height - 1);
        }
        // Two upvalues, one a text of 10 characters, give 532 + 16 = 548 and with the text's 43 a
        // total of 591. Total later replaces this sum with one that includes opened tables and
        // functions.
        Set(element, ("shallowSize", Text(size)), ("count", Text(n - 1)), ("totalSize", Text(size + leaves)), ("totalSizeFormatted", Formatted(size + leaves)));
        m_lTotalSize += size;
    }

    // ---- everything else ----

    XmlElement? AddLeaf(int index, int type, XmlElement element, string name, string? keyType) {
        string kind, value;
        long size = 0;
        switch (type) {
            // Null tells the caller that there is no node. Threads are passed over, so what only a
            // coroutine's stack holds doesn't show up.
            case Nil or Lua.Thread: return null;
            case Lua.String:
                // The size comes from the whole text: 60 characters count 93 bytes, though only 50
                // and three dots are shown.
                string text = StringAt(index);
                (kind, value, size) = ("LuaString", Clean(text.Length > LongestText ? text[..LongestText] + "..." : text), TextBytes + text.Length);
                break;
            case Number: (kind, value) = ("LuaNumber", NumberAt(index)); break;
            case Lua.Boolean: (kind, value) = ("LuaBoolean", lua_toboolean(s, index) != 0 ? "True" : "False"); break;
            case LightUserData or UserData: (kind, value) = ("LuaUserdata", "[Userdata]"); break;
            default: (kind, value) = (typeNames[type], "[Unknown]"); break;
        }
        // The comparison is case-sensitive, so a kind taken from typeNames, such as "LUA_TNIL",
        // isn't counted.
        if (kind.StartsWith("Lua", StringComparison.Ordinal)) m_iTotalObjects++;
        m_lTotalSize += size;
        var node = Add(element, ("name", name), ("type", kind),
            ("size", Text(size)), ("totalSize", Text(size)), ("totalSizeFormatted", Formatted(size)), ("value", value));
        if (keyType != null) Set(node, ("keyType", keyType));
        return node;
    }

    /// <summary>
    /// Expects the key at -2. Tables and functions as keys don't come here; ExpandTable names them
    /// by address.
    /// </summary>
    string KeyName(int type, int valueType) {
        if (type == Lua.String) return Clean(StringAt(-2));
        if (type != Number) return $"[{typeNames[type]}]";
        if (lua_isinteger(s, -2) == 0) return $"[{NumberAt(-2)}]";
        return lua_tointegerx(s, -2, null) switch { 1 => "MainThread", 2 when valueType == Table => "_G", var n => $"[{(int)n}]" };
    }

    string NumberAt(int index) =>
        lua_isinteger(s, index) != 0 ? Text((int)lua_tointegerx(s, index, null)) : lua_tonumberx(s, index, null).ToString(CultureInfo.InvariantCulture);

    // Only for real strings: numbers would be changed in their place, which ends a traversal.
    string StringAt(int index) {
        nuint length;
        byte* text = TextAt(s, index, &length);
        // Decoded by length, so a zero byte inside doesn't cut the text. Bytes that aren't UTF-8
        // become U+FFFD, which XML allows.
        return Encoding.UTF8.GetString(text, (int)length);
    }

    // ---- sizes and order ----

    static long Total(XmlElement node) {
        // A table with one entry, a text of 10 characters, has 88 of its own and 43 below: 131.
        // Leaves have no shallowSize and give their size.
        long total = Size(node, "shallowSize", "size");
        foreach (XmlElement child in node.ChildNodes) {
            // Such a node keeps the 0 it was written with.
            if (child.GetAttribute("circular") == "true") continue;
            long below = Total(child);
            Set(child, ("totalSize", Text(below)), ("totalSizeFormatted", Formatted(below)));
            total += below;
        }
        return total;
    }

    static void Sort(XmlElement node) {
        // The order is stable: equal sizes stay as they were found. The cast requires that nodes
        // have only elements as children, so values belong in attributes.
        var children = node.ChildNodes.Cast<XmlElement>().OrderByDescending(static c => Size(c, "totalSize", "size", "shallowSize")).ToList();
        while (node.FirstChild is { } first) node.RemoveChild(first);       // any other would be searched for from the first on
        foreach (var child in children) node.AppendChild(child);
        foreach (var child in children) Sort(child);
    }

    /// <summary>
    /// Gives the first number that isn't 0, in the order of the names. Missing attributes read as
    /// empty text, fail to parse and are passed over.
    /// </summary>
    static long Size(XmlElement node, params ReadOnlySpan<string> names) {
        foreach (string name in names) if (long.TryParse(node.GetAttribute(name), CultureInfo.InvariantCulture, out long size) && size != 0) return size;
        return 0;
    }

    static string Formatted(long size) => size switch {
        < 1024 => $"{size} B",
        < 1048576 => string.Create(CultureInfo.InvariantCulture, $"{size / 1024.0:F2} KB"),
        < 1073741824 => string.Create(CultureInfo.InvariantCulture, $"{size / 1048576.0:F2} MB"),
        _ => string.Create(CultureInfo.InvariantCulture, $"{size / 1073741824.0:F2} GB")
    };

    // ---- the document ----

    XmlElement Add(XmlElement parent, params ReadOnlySpan<(string Name, string Value)> attributes) {
        var node = document.CreateElement("Field");
        Set(node, attributes);
        parent.AppendChild(node);
        return node;
    }

    static void Set(XmlElement node, params ReadOnlySpan<(string Name, string Value)> attributes) {
        // An attribute that is already there is overwritten, which Total relies on for the sums.
        foreach (var (name, value) in attributes) node.SetAttribute(name, value);
    }

    static string Text(long number) => number.ToString(CultureInfo.InvariantCulture);

    /// <summary>Characters that XML doesn't allow become stars.</summary>
    static string Clean(string text) {
        bool isClean = true;
        foreach (char c in text) isClean &= IsAllowed(c);
        // Each bad character is replaced by one star, so the length stays the same; clean text is
        // returned without a copy.
        return isClean ? text : string.Create(text.Length, text, static (to, from) => {
            for (int i = 0; i < to.Length; i++) to[i] = IsAllowed(from[i]) ? from[i] : '*';
        });
    }

    /// <summary>
    /// Judges single UTF-16 units. Surrogates fall outside the ranges, so a character made of a
    /// pair, such as an emoji, turns into two stars.
    /// </summary>
    static bool IsAllowed(char c) => c is '\t' or '\n' or '\r' or >= ' ' and <= '\uD7FF' or >= '\uE000' and <= '\uFFFD';
}
