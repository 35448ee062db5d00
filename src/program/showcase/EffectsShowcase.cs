using Client.Content;
using Client.Scripts;
using Client.Stage;
using Engine.Scenes;
using Vexmoor.Base;

namespace Client.Showcase;

/// <summary>Scripts with effects by name, which they can play as soon as "CanPlayEffects" says so.</summary>
public sealed class EffectsShowcase : SceneScripts {
    protected override void Prepare(LuaTable globals) =>
        globals.Set<Func<bool>>("CanPlayEffects",
            static () => UT_PrefabPoolManager.Instance.rdGfxConfig != null && RD_GfxLodManager.Instance.overrideTable != null);

    protected override void OnStart() {
        SceneObject.Add<GameAround>().Then = Scene.FindObject("Look", true);        // effects that change the whole picture do so by it
        base.OnStart();
    }
}
