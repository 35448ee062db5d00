using Client.Scripts;

namespace Client.Stage;

// The camera of the player, and what moves it.
[Export(typeof(CA_MainCamera), typeof(CA_VirtualCameraNode), typeof(CA_VirtualCameraNode.enumVirtualCamera), typeof(CA_VirtualCameraNode.VirtualCameraAimMode), typeof(CA_LuaCameraFollowLock))]
[Export(typeof(CA_CameraLayer), typeof(CA_TrackManager), typeof(CA_Track), typeof(CA_CameraAnim), typeof(CA_Debug), typeof(CA_CameraParameter))]
static partial class Exports;
