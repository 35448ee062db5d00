using Engine.Graphics;

namespace orvel.libvlc.Core;

/// <summary>Puts the pictures of a player into a texture, without new memory.</summary>
static class PlayerPictures {
    public static Texture2D Make(int width, int height, TextureWrap wrap) => new(width, height, TextureFormat.Rgb8) { Name = "Film", Wrap = wrap };

    /// <summary>
    /// Films begin with their uppermost row, textures with the lowest one: turned, or shown upside down. False for a picture that doesn't fill the
    /// texture.
    /// </summary>
    public static bool Put(byte[] picture, Texture2D into, bool turn) {
        int row = into.Width * 3, rows = into.Height;
        if (picture.Length < row * rows) return false;
        var to = into.Pixels.Span;
        if (!turn) picture.AsSpan(0, row * rows).CopyTo(to);
        else for (int y = 0; y < rows; y++) picture.AsSpan(y * row, row).CopyTo(to[((rows - 1 - y) * row)..]);
        into.Upload();
        return true;
    }

    public static string StateToString(libvlc_state_t state) => state switch {
        libvlc_state_t.libvlc_NothingSpecial => "无特殊状态",
        libvlc_state_t.libvlc_Opening => "媒体正在打开...",
        libvlc_state_t.libvlc_Buffering => "媒体正在缓冲...",
        libvlc_state_t.libvlc_Playing => "媒体正在播放",
        libvlc_state_t.libvlc_Paused => "媒体暂停播放",
        libvlc_state_t.libvlc_Stopped => "媒体已停止播放",
        libvlc_state_t.libvlc_Ended => "媒体已播放完毕",
        libvlc_state_t.libvlc_Error => "发生错误，无法继续播放",
        _ => "状态未知"
    };
}
