/** The longest wait until the clip first reports "playing". */
export const INTRO_LOAD_TIMEOUT_MS = 4_000
/** With `holdForMusic`: the longest that the intro plays, and the longest wait for its clock to move. */
export const INTRO_PLAYBACK_TIMEOUT_MS = 12_000
export const INTRO_MOTION_WAIT_CAP_MS = 1_500

/** Positions in the clip: its music ends before its picture turns black. */
export const INTRO_MUSIC_POINT_MS = 3_000
export const INTRO_BLACKOUT_POINT_MS = 5_400
export const INTRO_BLACKOUT_POINT_REDUCED_MS = 1_500
/** How much later a clip that stalls counts as having reached such a position. */
export const INTRO_CLOCK_SLACK_MS = 500

/** How long to wait for the room after the music has ended. */
export const INTRO_READY_TIMEOUT_MS = 8_000

export const INTRO_FADE_MS = 400
export const INTRO_AUDIO_FADE_MS = 400
export const INTRO_GAIN_RAMP_MS = 400
export const INTRO_HIDE_FALLBACK_MS = 800
export const INTRO_RELEASE_WATCHDOG_MS = 3_000
