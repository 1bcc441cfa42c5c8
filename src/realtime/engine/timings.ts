/* The engine's waits and limits in one place, because they depend on each other. */

/* Joining */
export const JOIN_TIMEOUT_MS = 15_000
export const LEAVE_TIMEOUT_MS = 3_000
/** Far above a join together with the start of both devices. */
export const JOIN_LOCK_STALE_MS = 60_000
export const JOIN_RETRY_BASE_DELAY_MS = 1_000
export const JOIN_RETRY_MAX_DELAY_MS = 16_000
export const POST_JOIN_CATCH_UP_MS = [300, 700, 1_200, 2_000, 3_000, 4_200]
export const UNPUBLISH_TIMEOUT_MS = 3_000

/* Recovery */
export const REJOIN_BACKOFF_CAP_MS = 16_000
/** A request that was under way when the network changed may never be answered. */
export const FRESH_TOKEN_TIMEOUT_MS = 10_000
export const RECONNECTING_WATCHDOG_MS = 20_000
export const DISCONNECT_GRACE_MS = 60_000
export const DISCONNECT_JOIN_EXTRA_GRACE_MS = 30_000
/** When to check after the page is back in its room, which may need a while to know the seat. */
export const ROOM_BACK_CHECKS_MS = [500, 3_000]
/** Everybody comes back to a room at once: each person adds this to the time they spread over. */
export const ROOM_BACK_SPREAD_MS = 10
export const HANDOVER_CHECK_MS = 4_000
export const ANDROID_NETWORK_RETRY_MS = 15_000
export const TOKEN_RENEWAL_DELAYS_MS = [0, 1_000, 3_000, 6_000]
export const RECONCILE_PERIOD_MS = 5_000
/** A client whose call has hung for this long is rejoined. */
export const STALLED_CLIENT_REJOIN_MS = 30_000
export const CAMERA_FAILURE_CARRY_WINDOW_MS = 10_000

/* The active speaker; levels run from 0 to 100. */
export const VOLUME_REPORT_MIN_GAP_MS = 600
export const ACTIVE_SPEAKER_TICK_MS = 300
export const SPEAKING_LEVEL_THRESHOLD = 8
export const SPEAKER_MIN_HOLD_MS = 1_500
export const SPEAKER_SWITCH_MARGIN = 10
export const SPEAKER_CANDIDATE_DWELL_MS = 600
export const SPEAKER_SILENCE_RELEASE_MS = 3_000

/* Subscriptions */
export const SUBSCRIPTION_PASS_MIN_DELAY_MS = 150
export const BUDGET_BOOST_SETTLE_MS = 10_000
export const AUDIO_ARRIVAL_GRACE_MS = 5_000
export const AUDIO_ROTATION_PERIOD_MS = 15_000
export const SPEAKER_SERVE_STALE_MS = 5_000
export const RECENTLY_VISIBLE_WARM_MS = 10_000
export const START_ON_LOW_STREAM_MAX_MS = 4_000
export const VIDEO_UNSUBSCRIBE_GRACE_MS = 10_000
export const RECORDER_FROZEN_TICKS = 2
export const RECORDER_RESTORE_HEALTHY_MS = 4_000

/* Watchdogs */
export const STUCK_VIDEO_TICK_MS = 2_000
export const STUCK_VIDEO_STREAK = 4
export const STUCK_VIDEO_BACKOFF_STEP_MS = 10_000
export const STUCK_VIDEO_BACKOFF_MAX_MS = 60_000
export const STUCK_VIDEO_HEALTHY_RESET_MS = 60_000
export const STUCK_VIDEO_FLAG_MS = 10_000
export const REMOTE_AUDIO_TICK_MS = 5_000
export const SILENT_OUTPUT_TICKS = 2
export const SILENT_TICK_MEMORY_MS = 60_000

/* Health */
export const NETWORK_QUALITY_FLUSH_MS = 1_000
export const SEND_LEVEL_TICK_MS = 2_000
/** Long, because a quiet listener's microphone may well send nothing at all. */
export const SEND_LEVEL_SILENCE_MS = 60_000

/** How often unfinished sentences without new words are handed to the transcript. */
export const TRANSCRIPT_IDLE_FLUSH_MS = 2_000
/** A sentence that the transcript could not store is sent this often at most, and no longer than the window. */
export const TRANSCRIPT_MAX_SENDS = 5
export const TRANSCRIPT_RETRY_WINDOW_MS = 60_000

/* Screen share */
export const SCREEN_SHARE_START_DEADLINE_MS = 25_000
/** Above the deadline: only a start that hangs before it, in the browser's picker, gets this old. */
export const SCREEN_SHARE_START_LOCK_CAP_MS = 60_000
/** Longer than the grace of a capture's end, so that the end of the whole share is not taken for that of its sound. */
export const SHARED_SOUND_END_CHECK_MS = 400

/* Phones */
export const THERMAL_ESTIMATE_PERIOD_MS = 30_000
export const MOBILE_DIAG_INTERVAL_MS = 5_000
