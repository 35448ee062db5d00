namespace Client.Video;

static class VD_VideoDefine {
    /// <summary>Real seconds without progress after which a film counts as stuck.</summary>
    public const float VIDEO_MAX_WAIT_SECONDS = 30;
}
