namespace Client.Scripts;

/// <summary>A numeric array that is pinned to a table of the scripts.</summary>
public class LuaArrAccess : NW_ArrayMemoryShareAccess;
