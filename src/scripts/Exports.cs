namespace Client.Scripts;

/// <summary>
/// What scripts see of the program up to here. To give them a class, add it to the list of its area: its public members
/// follow by themselves, under the names that they have.
/// </summary>
[Export(typeof(LA_LuaManager), typeof(LA_LuaLoader), typeof(LA_LuaBridge), typeof(LA_LuaComponent), typeof(LA_Utils), typeof(HotFixManager), typeof(LanguageMain))]
[Export(typeof(LA_LuaExportEntry_POD), typeof(LA_LuaExportEntry_PODArray), typeof(LA_LuaExportEntry_SingleNode), typeof(LA_LuaExportEntry_MultiNode),
    typeof(LA_LuaExportEntry_Dictionary))]
[Export(typeof(LuaArrAccessAPI), typeof(NW_ArrayMemoryShareAccess), typeof(LuaArrAccess))]
static partial class Exports;
