using Client.Scripts;
using Engine;
using Engine.Scenes;

namespace Client.Tools;

/// <summary>Asks the scripts five times a second to place what is tied to the edges of the screen.</summary>
public sealed class TestUpdateAnchorPos : Component {
    const float fTickTime = 0.2f;

    float fProgress;

    protected override void OnStart() => fProgress = 0;

    protected override void OnUpdate() {
        fProgress += Time.Delta;
        if (fProgress <= fTickTime) return;
        LA_LuaManager.Instance.DoStringEditor("""local GMDCallBackDefine = require "gmglobalmock"   GMDCallBackDefine.UpdateAnchorPos()""");
        fProgress = 0;
    }
}
