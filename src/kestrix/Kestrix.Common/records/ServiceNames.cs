namespace Kestrix.Common;

public static class ServiceNames {
    public static readonly string AVATAR_SERVICE = "AvatarService";
    public static readonly string QUEUE_SERVICE = "QueueService";
}

public static class ClientServiceNames {
    public static readonly string LOGIN_SERVICE = "LoginService";
    public static readonly string DIRECTORY_SERVICE = "DirectoryService";
    public static readonly string PLAYER_SERVICE = ServiceNames.AVATAR_SERVICE;
}

/// <summary>Services and methods of the pushes that the avatar service sends.</summary>
public static class AvatarServiceConstants {
    public static readonly string INNER_AVATAR_SERVICE_NAME = "AvatarServiceInner";
    public static readonly string ENTITY_MESSAGE_HANDLER_NAME = "OnEntityMessageByPlayerInternal";
    public static readonly string CHANNEL_HEARTBEAT_HANDLER_NAME = "OnChannelHeartbeatInternal";
    public static readonly string ON_CALL_BY_PLAYER_INTERNAL = "OnCallByPlayerInternal";
    public static readonly string AVATAR_SERVICE_KICK_OFF = "AvatarServiceKickOff";
}

/// <summary>First byte of a system message of an entity.</summary>
public static class UpdateSysMessageId {
    public const byte POS_DIR = 1;
}

/// <summary>The steps of a player's login on the game host, in order.</summary>
public static class LoginPhase {
    public const int INIT = 0;
    public const int VERIFIED = 1;
    public const int QUEUING = 2;
    public const int LOGIN = 3;
    public const int BIND = 4;
    public const int KICKING = 5;
    public const int ACCOUNT_INFO_LOADED = 6;
    public const int CREATING_AVATAR = 7;
    public const int ALLOCATING_UID = 8;
    public const int AVATAR = 9;
}

public static class KickCheckResult {
    public const int KICK = 0;
    public const int BIND = 1;
    public const int ERROR = -1;
}
