using System.Numerics;
using Engine.Maths;

namespace Client.Hud;

/// <summary>A small map goes with the player; a large one is scrolled.</summary>
public enum MapViewType { MiniMap, BigMap }

/// <summary>Along which sides of its picture a small map follows the player.</summary>
public enum MapFollowType { FollowPlayerXZ, FollowPlayerX, FollowPlayerZ }

/// <summary>How the picture of a map is turned over.</summary>
public enum MapFlipType { None, FlipX, FlipY, FlipXY }

/// <summary>All that decides where a view draws things. Pixels are those of the map's picture, other sizes are units of the interface.</summary>
public sealed class MapViewConfig {
    public int MapId { get; set; }
    public MapViewType ViewType { get; set; }
    /// <summary>The window that the map is seen through.</summary>
    public float ViewWidth { get; set; } = 212;
    public float ViewHeight { get; set; } = 212;
    public Vector2Int HalfMapSize { get; set; } = new(512, 512);
    /// <summary>The zoom of a small map, and its limits.</summary>
    public float MinScale { get; set; } = 0.1f;
    public float MaxScale { get; set; } = 5;
    public float CurrentScale { get; set; } = 1;
    /// <summary>All of a large map, as it is without zoom.</summary>
    public float ContentWidth { get; set; } = 1;
    public float ContentHeight { get; set; } = 1;
    /// <summary>How far a large map is scrolled.</summary>
    public float CenterOffsetX { get; set; }
    public float CenterOffsetY { get; set; }
    /// <summary>The zoom of a large map.</summary>
    public float ScaleX { get; set; } = 1;
    public float ScaleY { get; set; } = 1;
    public MapFollowType FollowType { get; set; }
    public float FollowOffsetX { get; set; }
    public float FollowOffsetY { get; set; }
    /// <summary>The picture of the map; none when it is empty.</summary>
    public string BackgroundImage { get; set; } = "town_001_pathfind.png";
    /// <summary>A picture on top of it.</summary>
    public string DecorateImage { get; set; } = "";
    /// <summary>The camera that took the picture.</summary>
    public Vector3 CameraPosition { get; set; }
    public Quaternion CameraRotation { get; set; } = Quaternion.Identity;
    public Matrix4 ProjectionMatrix { get; set; } = Matrix4.Identity;
    public int CameraPixelWidth { get; set; } = 1024;
    public int CameraPixelHeight { get; set; } = 1024;
    /// <summary>Half the height that the camera saw, in metres.</summary>
    public float OrthograhicSize { get; set; } = 1;
    public float Aspect { get; set; } = 1;
    public MapFlipType FlipType { get; set; }

    /// <summary>Another one with the same settings.</summary>
    public MapViewConfig Clone() => (MapViewConfig)MemberwiseClone();
}
