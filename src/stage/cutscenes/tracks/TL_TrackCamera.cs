/*
 * Places the director's camera on a path in each frame while a clip has weight, and sets where it
 * looks. OnFrame turns the clip's local time into a share of its length, and Lead turns that share
 * into a place on the path, then sets a target or a rotation. Without a SceneObject as the track's
 * target nothing moves.
 */
using Engine;
using Engine.Cameras;
using Engine.Motion;
using Engine.Scenes;

namespace Client.Stage;

/// <summary>Leads the camera of the cutscene along paths that lie below the track's object.</summary>
[Stored]
public sealed class TL_TrackCamera : TimelineTrack {
    protected override TimelineBehaviour CreateMixer(TimelineDirector director, int clipCount) => new TL_MixerCamera();

    // Of several at the same time the last in the list counts.
    sealed class TL_MixerCamera : TimelineBehaviour {
        VirtualCamera? own;

        protected override void OnFrame(float delta, EngineObject? target) {
            if (target is not SceneObject root) return;
            foreach (var input in Inputs)
                if (input.Weight > 0 && input.Clip is TL_ClipCamera clip) {
                    double share = input.Duration > 0 ? input.LocalTime / input.Duration : 0;
                    Lead(TL_Utility.FindTimelineCamera(Director, ref own), root, clip, share);
                }
        }

        static void Lead(VirtualCamera camera, SceneObject root, TL_ClipCamera clip, double share) {
            if (TL_Utility.FindChildThroughPath(root, clip.m_kInsidePath)?.Get<CameraPath>() is not { } path) return;
            // With start 2, end 6 and share 0.25 this gives 3; an end below the start leads
            // backwards.
            float at = (float)((clip.m_fEnd - clip.m_fStart) * share + clip.m_fStart);
            camera.Transform.Position = path.PositionAt(at);
            if (clip.m_uCameraRotation == TL_ClipCamera.CameraRotationType.Lookat) {
                camera.Aim ??= new HardLook();
                // A target that isn't found leaves LookAt as it was.
                if (TL_Utility.FindChildThroughPath(root, clip.m_kTargetPath) is { } seen) camera.LookAt = seen.Transform;
                return;
            }
            // Cleared, since the target of an earlier clip would otherwise remain set.
            camera.LookAt = null;
            bool isManual = clip.m_uCameraRotation == TL_ClipCamera.CameraRotationType.Manual;
            camera.Transform.Rotation = isManual ? System.Numerics.Quaternion.Identity : path.RotationAt(at);
        }
    }
}
