using Engine;
using Engine.Scenes;

namespace Client.Scripts;

/// <summary>One number or text for a variable.</summary>
[Stored]
public class LA_LuaExportEntry_POD {
    public string m_kVariableName = "", m_kExportType = "", m_kPODStr = "";
}

/// <summary>A list of numbers or texts.</summary>
[Stored]
public class LA_LuaExportEntry_PODArray {
    public string m_kVariableName = "", m_kExportType = "";
    public List<string>? m_kPODStrs;

    public void AddExportPOD() => (m_kPODStrs ??= []).Add("");

    /// <summary>With its last element the list goes too.</summary>
    public void RemoveExportPOD(int i) {
        if (m_kPODStrs is not { Count: > 1 }) m_kPODStrs = null;
        else m_kPODStrs.RemoveAt(i);
    }
}

/// <summary>What entries for components have in common. With a class name, a script object is made for each component.</summary>
[Stored]
public abstract class LA_LuaExportEntry_Node {
    public string m_kExportType = "", m_kLuaClassName = "", m_kVariableName = "";

    public string NodeExportType => LA_ExportConfig.StripNodeExportType(m_kExportType);
}

/// <summary>One component.</summary>
[Stored]
public class LA_LuaExportEntry_SingleNode : LA_LuaExportEntry_Node {
    public Component? m_kNodeSceneNode;
}

/// <summary>A list of components.</summary>
[Stored]
public class LA_LuaExportEntry_MultiNode : LA_LuaExportEntry_Node {
    public List<Component?>? m_kNodeSceneNodes;

    public void AddExportNode() => (m_kNodeSceneNodes ??= []).Add(null);

    /// <summary>With its last element the list goes too.</summary>
    public void RemoveExportNode(int i) {
        if (m_kNodeSceneNodes is not { Count: > 1 }) m_kNodeSceneNodes = null;
        else m_kNodeSceneNodes.RemoveAt(i);
    }
}

/// <summary>Components by name; both lists are equally long.</summary>
[Stored]
public class LA_LuaExportEntry_Dictionary : LA_LuaExportEntry_Node {
    public List<string>? m_kNodeNames = [];
    public List<Component?>? m_kNodeSceneNodes = [];

    public void AddExportNode() {
        checkDicSize();
        m_kNodeSceneNodes!.Add(null);
        m_kNodeNames!.Add("");
    }

    public void RemoveExportNode(int i) {
        if (m_kNodeSceneNodes is { Count: 1 }) {
            m_kNodeSceneNodes = null;
            m_kNodeNames?.Clear();
            return;
        }
        m_kNodeSceneNodes?.RemoveAt(i);
        m_kNodeNames?.RemoveAt(i);
        checkDicSize();
    }

    void checkDicSize() {
        m_kNodeNames ??= [];
        m_kNodeSceneNodes ??= [];
        int size = Math.Min(m_kNodeNames.Count, m_kNodeSceneNodes.Count);
        m_kNodeNames.RemoveRange(size, m_kNodeNames.Count - size);
        m_kNodeSceneNodes.RemoveRange(size, m_kNodeSceneNodes.Count - size);
    }
}
