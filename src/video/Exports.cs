using Client.Scripts;
using orvel.libvlc;
using Vexmoor.Base;

namespace Client.Video;

/// <summary>What scripts see of the films.</summary>
[Export(typeof(VideoManager))]
[Export(typeof(VD_VideoPlayer))]
[Export(typeof(MediaPlayer), typeof(MediaPlayerMesh), typeof(PlayerController), typeof(MediaPlayer360))]
static partial class Exports;
