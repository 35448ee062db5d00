namespace Kestrix.GameHost;

/// <summary>Why an entity ends.</summary>
public enum EntityDestroyReason {
    NORMAL,
    SOUL_BIND_TIMEOUT,
    LOST_CONNECTION,
    AVATAR_REGISTER_LOGIN_FAIL,
    INITIALIZE_FAIL,
    SOUL_KEEPALIVE_FAIL,
    DESTROY_FROM_AVATAR,

    /// <summary>It lives on elsewhere: its channels stay open for the entity that takes its place.</summary>
    MIGRATE,
    MIGRATE_SAVE_FAILURE,
    AVATAR_SERVICE_FAILURE,
    AVATAR_SERVICE_HEARTBEAT_FAILURE,
    AVATAR_BORN_IN_DB,
    DUPLICATED,
    EXTEND_DELAY_DESTROY,
    CLOSE_SERVER,
    EXIT_ACCOUNT,
    SWITCH_ACCOUNT,
}
