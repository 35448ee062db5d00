using System.Runtime.CompilerServices;
using Client.Content;
using Engine;
using Engine.Graphics;
using Engine.UI;

namespace Script.Utility;

/// <summary>Shows what scripts have loaded on plain pictures.</summary>
public static class RawImageExtensions {
    static readonly ConditionalWeakTable<RawImage, object> wanted = [];         // what each image waits for

    /// <summary>Shows what was loaded under a number; anything but a texture clears the picture.</summary>
    public static void SetTexture(RawImage image, long id) {
        if (NewResourceManager.Instance.GetHandle(id) is { } handle) SetTextureFromObject(image, handle.Asset);
    }

    /// <summary>Shows an object, if the picture is still there.</summary>
    public static void SetTextureFromObject(RawImage? image, object? shown) {
        if (!image.Alive()) return;
        wanted.Remove(image);
        image.Texture = shown as Texture;
    }

    /// <summary>Shows what is being loaded under a number as soon as it is there, unless the picture has got another one by then.</summary>
    public static void WaitLoadTexture(int id, RawImage image) {
        if (!image.Alive() || NewResourceManager.Instance.GetHandle(id) is not { } handle) return;
        if (handle.IsDone) {
            SetTextureFromObject(image, handle.Asset);
            return;
        }
        var request = new object();
        wanted.AddOrUpdate(image, request);
        handle.Callback += loaded => { if (wanted.TryGetValue(image, out object? last) && last == request) SetTextureFromObject(image, loaded.Asset); };
    }
}
