namespace Client.Game;

/// <summary>What an update reports about itself. The numbers are part of the statistics.</summary>
public enum ReportActionDefine {
    game_hotupdate_start, game_hotupdate_done,
    game_clientconfig_req_start, game_clientconfig_req_done, game_clientconfig_req_faid,
    game_get_update_mutex_failed, game_check_patch_cache_failed,
    game_local_version_parse_error, game_get_local_version, game_get_remote_version, game_get_remote_version_failed,
    game_version_down_failed, game_version_parse_failed, game_force_update_url_empty,
    game_load_local_remote_pm_failed, game_remote_pm_down_failed, game_remote_pm_unzip_failed, game_remote_pm_parse_failed, game_load_remote_pm_failed,
    game_prepare_patch_folder_failed,
    game_patch_down_size, game_patch_down_no_space_failed, game_patch_down_confirm_no_wifi, game_patch_down_allow_no_wifi, game_patch_down_refuse_no_wifi,
    game_patch_down_check_metas_error, game_patch_down_pause, game_patch_down_start, game_patch_down_complete, game_patch_down_failed,
    game_patch_down_percent_10, game_patch_down_percent_20, game_patch_down_percent_30, game_patch_down_percent_40, game_patch_down_percent_50,
    game_patch_down_percent_60, game_patch_down_percent_70, game_patch_down_percent_80, game_patch_down_percent_90, game_patch_down_percent_100,
    game_refresh_local_version_failed, game_cdn_parse_failed
}
