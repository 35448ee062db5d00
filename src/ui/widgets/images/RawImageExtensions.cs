using Client.Content;
using Engine;
using Engine.Graphics;
using Engine.UI;

namespace Script.Utility;

/// <summary>Shows what scripts have loaded on plain pictures.</summary>
public static class RawImageExtensions {
    /// <summary>Shows what was loaded under a number; anything but a texture clears the picture.</summary>
    public static void SetTexture(RawImage image, long id) {
        if (NewResourceManager.Instance.GetHandle(id) is { } handle) image.Texture = handle.Asset as Texture;
    }

    /// <summary>Shows an object, if the picture is still there.</summary>
    public static void SetTextureFromObject(RawImage? image, object? shown) { if (image.Alive()) image.Texture = shown as Texture; }

    /// <summary>Shows what is being loaded under a number as soon as it is there.</summary>
    public static void WaitLoadTexture(int id, RawImage image) {
        if (NewResourceManager.Instance.GetHandle(id) is not { } handle) return;
        if (handle.IsDone) SetTextureFromObject(image, handle.Asset);
        else handle.Callback += loaded => SetTextureFromObject(image, loaded.Asset);
    }
}
