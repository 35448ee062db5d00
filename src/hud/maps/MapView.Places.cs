using System.Numerics;
using Engine;
using Engine.Maths;

namespace Client.Hud;

// Where things of the world lie on the picture, and how the map follows the player.
public sealed partial class MapView {
    Vector2 m_kOriOffset, m_kWorldToScreenAxisX = Vector2.One, m_kWorldToScreenAxisY = Vector2.One, m_kSelfScreenPos;

    Vector2 Pixels => new(m_kConfig.CameraPixelWidth, m_kConfig.CameraPixelHeight);
    Vector2 Window => new(m_kConfig.ViewWidth, m_kConfig.ViewHeight);

    /// <summary>A place of the world on the picture, from 0 to 1.</summary>
    public Vector2 WorldToMiniMapUV(Vector2 worldPos) {
        var away = new Vector3(worldPos.X - m_kConfig.CameraPosition.X, 0, worldPos.Y - m_kConfig.CameraPosition.Z);
        var seen = Vector3.Transform(away, Quaternion.Inverse(m_kConfig.CameraRotation));
        return new(seen.X / (2 * m_kConfig.OrthograhicSize * m_kConfig.Aspect) + 0.5f, seen.Y / (2 * m_kConfig.OrthograhicSize) + 0.5f);
    }

    public void WorldToMiniMapUV(float fWorldPosX, float fWorldPosZ, out float resultX, out float resultY) =>
        (resultX, resultY) = Pair(WorldToMiniMapUV(new Vector2(fWorldPosX, fWorldPosZ)));

    /// <summary>A place of the world in pixels of the picture, from its middle on.</summary>
    public Vector2 GetMapOffsetPos(Vector2 worldPos) => (WorldToMiniMapUV(worldPos) - new Vector2(0.5f)) * Pixels;

    public void GetMapOffsetPos(float x, float z, out float resultX, out float resultY) => (resultX, resultY) = Pair(GetMapOffsetPos(new Vector2(x, z)));

    /// <summary>A place of the picture on an element of the interface that shows all of it, from its middle on.</summary>
    public static Vector2 MiniMapUVToUIPos(Vector2 uv, Vector2 uiRect) => (uv - new Vector2(0.5f)) * uiRect;

    public void MiniMapUVToUIPos(float u, float v, float uiRectX, float uiRectY, out float resultX, out float resultY) =>
        (resultX, resultY) = Pair(MiniMapUVToUIPos(new(u, v), new(uiRectX, uiRectY)));

    public Vector2Int GetHalfMapSize() => m_kConfig.HalfMapSize;

    /// <summary>Pixels of the picture for a metre.</summary>
    public float GetWorldToScreenRadio() => (m_kWorldToScreenAxisX.Length() + m_kWorldToScreenAxisY.Length()) / 2;

    /// <summary>What of the world lies at a pixel of the picture. Z is how far from the camera, w is 1.</summary>
    public Vector3 ManualScreenToWorldPoint(float sx, float sy, float sz, float sw) {
        var view = Matrix4.Pose(m_kConfig.CameraPosition, m_kConfig.CameraRotation, Vector3.One).Inverse;
        for (int column = 0; column < 4; column++) view[2, column] = -view[2, column];      // cameras look along −Z here
        var clip = new Vector4(
            (2 * sx / m_kConfig.CameraPixelWidth - 1) * sw,
            (2 * sy / m_kConfig.CameraPixelHeight - 1) * sw,
            (sz - 0.3f) / 999.7f * 1000.3f - 0.3f,
            sw);
        var at = view.Inverse * m_kConfig.ProjectionMatrix.Inverse * clip;
        return new(at.X, at.Y, at.Z);
    }

    public Vector2 GetMiniMapPosition(Vector2 aWorldPos, Vector2 aLocalScreenPos, Vector2 bWorldPos) =>
        aLocalScreenPos + m_kWorldToScreenAxisX * (bWorldPos.X - aWorldPos.X) + m_kWorldToScreenAxisY * (bWorldPos.Y - aWorldPos.Y);

    public bool IsVisible(Vector2 kWorldPos) {
        var (away, reach) = (Vector2.Abs(kWorldPos - new Vector2(m_kConfig.CenterOffsetX, m_kConfig.CenterOffsetY)), Window * 0.5f / m_kConfig.CurrentScale);
        return away.X <= reach.X && away.Y <= reach.Y;
    }

    public Vector2 WorldToViewOffset(Vector2 kWorldPos) =>
        (kWorldPos - new Vector2(m_kConfig.CenterOffsetX, m_kConfig.CenterOffsetY)) * m_kConfig.CurrentScale + Window * 0.5f;

    /// <summary>Follows the player, and prepares the places of everything else.</summary>
    public void UpdateOffset() {
        if (MapObjMgr.singleton.Player is { } player) Follow(player.Position, player.Rotation);
        m_kOriOffset = GetMapOffsetPos(Vector2.Zero);
        (m_kWorldToScreenAxisX, m_kWorldToScreenAxisY) = (GetMapOffsetPos(Vector2.UnitX) - m_kOriOffset, GetMapOffsetPos(Vector2.UnitY) - m_kOriOffset);
    }

    void Follow(Vector3 at, Quaternion rotation) {
        var c = m_kConfig;
        var away = WorldToMiniMapUV(new Vector2(at.X, at.Z)) - new Vector2(0.5f);
        var moved = away * Pixels * c.CurrentScale;
        var followed = new Vector2(c.FollowType == MapFollowType.FollowPlayerZ ? 0 : moved.X, c.FollowType == MapFollowType.FollowPlayerX ? 0 : moved.Y);
        m_kSelfScreenPos = new Vector2(c.FollowOffsetX, c.FollowOffsetY) + followed;
        if (m_kMapFlag.Alive()) {
            var ahead = Vector3.Transform(Vector3.UnitZ, Quaternion.Inverse(c.CameraRotation) * rotation);
            m_kMapFlag.LocalRotation = Quaternion.Euler(0, 0, -MathF.Atan2(ahead.X, ahead.Y) * 57.29578f);
        }
        if (c.ViewType == MapViewType.BigMap) {
            if (m_kMapMoveNode.Alive()) m_kMapMoveNode.LocalPosition = new(away.X * c.ContentWidth * c.ScaleX, away.Y * c.ContentHeight * c.ScaleY, 0);
        } else if (c.ViewType == MapViewType.MiniMap) {
            if (m_kMapMoveNode.Alive()) m_kMapMoveNode.LocalPosition = new(-m_kSelfScreenPos, 0);
            if (m_kMapFlag.Alive()) m_kMapFlag.LocalPosition = new(moved - followed - new Vector2(c.FollowOffsetX, c.FollowOffsetY), 0);
        }
    }

    Vector2 PixelOf(Vector2 world) => m_kOriOffset + m_kWorldToScreenAxisX * world.X + m_kWorldToScreenAxisY * world.Y;

    static (float, float) Pair(Vector2 v) => (v.X, v.Y);
}
