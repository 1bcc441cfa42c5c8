/** From showing to the first "playing". */
export const INTRO_LOAD_TIMEOUT_MS = 4_000
/** With `holdForMusic`: the longest that the intro plays, and the longest wait for its clock to move. */
export const INTRO_PLAYBACK_TIMEOUT_MS = 12_000
export const INTRO_MOTION_WAIT_CAP_MS = 1_500

/** Times of the clip itself: its music is over before its picture goes black. */
export const INTRO_MUSIC_POINT_MS = 3_000
export const INTRO_BLACKOUT_POINT_MS = 5_400
export const INTRO_BLACKOUT_POINT_REDUCED_MS = 1_500
/** A clip that stalls reaches such a time by the wall clock this much later. */
export const INTRO_CLOCK_SLACK_MS = 500

/** How long the room is waited for after the music point. */
export const INTRO_READY_TIMEOUT_MS = 8_000

export const INTRO_FADE_MS = 400
export const INTRO_AUDIO_FADE_MS = 400
export const INTRO_GAIN_RAMP_MS = 400
export const INTRO_HIDE_FALLBACK_MS = 800
export const INTRO_RELEASE_WATCHDOG_MS = 3_000
