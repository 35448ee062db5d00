using System.Numerics;
using Engine.Graphics;
using Engine.Scenes;
using Vexmoor.Base;

namespace Client.UI;

/// <summary>Shows models inside the interface. Only its border to the scripts is there yet: they say which node has which key.</summary>
public class UIModelRenderManager : Singleton<UIModelRenderManager> {
    /// <summary>Set by the scripts: the key of a model's node, empty for any other.</summary>
    public Func<Transform, ExportRangeType, int, string?>? GetTransformKey;

    /// <summary>Set by the scripts: gives a node the settings that were stored for it.</summary>
    public Action<Transform, TransformLuaExporter>? LuaDeserializationTransformLuaExporter;

    public Camera? m_kModelCamera;

    public void DeserializationTransformLuaExporter(Transform? kModelNode, TransformLuaExporter? exporter) {
        if (kModelNode != null && exporter != null) LuaDeserializationTransformLuaExporter?.Invoke(kModelNode, exporter);
    }

    /// <summary>Where the model stands that a node belongs to.</summary>
    public Vector3 GetModelWorldPos(Transform kModelNode) => kModelNode.Parent?.Position ?? kModelNode.Position;
}
