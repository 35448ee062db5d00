using Client.Base;
using Client.Content;
using Vexmoor;

namespace Client.Scripts;

// What the game loads, and which version of it.
[Export(typeof(ResHandle), typeof(ZkAsset.LoadGroupTag), typeof(UT_PrefabPoolManager), typeof(UT_PrefabPoolManager.PrefabType), typeof(DynamicResManager), typeof(GameVersionProxy))]
static partial class Exports;
