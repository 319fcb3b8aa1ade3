/** Names of stored values that more than one room reads. What a single room stores is named there. */

/** The server's session id. */
export const SESSION_KEY = 'lumora_native_php_sess_v1';
/** The revision of the bundle in use. */
export const REVISION_KEY = 'lumora_ota_revision_v1';
/** "0" or "off": works play without the phone's own engine. */
export const ENGINE_KEY = 'lumora_native_engine_v1';
/** The style of the player. */
export const MODE_KEY = 'lumora_player_visual_mode_v1';
/** How far each work was heard. */
export const PROGRESS_KEY = 'lumora_play_progress_v1';
/** What was played. */
export const PLAYS_KEY = 'lumora_play_history_v1';
/** What the cloud has yet to hear of the library. */
export const OUTBOX_KEY = 'lumora_sync_outbox_v1';
/** Whose positions and plays the phone holds. */
export const LIBRARY_OWNER_KEY = 'lumora_sync_owner_v1';
export const SEARCHES_KEY = 'lumora_search_recent_v1';
export const SEARCHES_OWNER_KEY = 'lumora_search_owner_v1';
export const THEME_KEY = 'zanfer_theme';
/** Which copy of the bundle the last update check chose, for reports. */
export const ENTRY_STAMP_KEY = 'lmr_ota_entry_v1';

// For the session only

export const TAB_KEY = 'lmr_web_tab';
export const HOME_CATEGORY_KEY = 'lmr_home_cat';
/** What the boot page was doing when it opened the app. */
export const ENTRY_KEY = 'lmrBootFrom';
/** "1": the page comes back on a new bundle, and shows no splash. */
export const UPDATED_KEY = 'lmr_ota_skip_splash';
/** "1": nothing plays on the new bundle until the user presses play. */
export const HOLD_PLAY_KEY = 'lmr_ota_hold_play';
/** Source and revision of the bundle that the last update check chose. */
export const ENTRY_META_KEY = 'lumora_app_entry_meta_v1';
/** "1": the page comes back after a sign-in or sign-out, and shows no splash. */
export const RELOADED_KEY = 'lmr_inapp_skip_splash';
/** The player that a guest came to through a link in WeChat. */
export const GUEST_PLAYER_KEY = 'lmr_wx_guest_player';
