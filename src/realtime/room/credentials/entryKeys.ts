/** Where the browser keeps what lets this device into a room. */

/** localStorage: the id by which a registration's seat knows this device. */
export const REGISTRATION_DEVICE_KEY = 'halvo-registration-device'
/** sessionStorage: the press that asked for a registration's seat back. */
export const REGISTRATION_SWITCH_BACK_KEY = 'halvo-registration-switch-back'
/** localStorage, followed by the id of the hand-off: a specialist's claim. */
export const WARM_HANDOFF_CLAIM_KEY_PREFIX = 'halvo-warm-handoff-claim:'
/** localStorage, followed by the room id: the same claim. */
export const WARM_HANDOFF_ROOM_KEY_PREFIX = 'halvo-warm-handoff-room:'
/** sessionStorage: the clinic visit's room that this tab entered. */
export const TELEHEALTH_VISIT_ROOM_KEY = 'halvo-telehealth-visit-room'
/** sessionStorage, followed by an id that the callers agree on: the waiting room's admission token for the Viewer. */
export const VIEWER_SEAT_HANDOFF_KEY = 'halvo-viewer-seat-handoff:'
/** sessionStorage, followed by channel and media uid: the proof that this tab was let in. */
export const LIVE_GRANT_KEY_PREFIX = 'halvo-live-room-grant:'
/** The same for a grant of a meeting that ended, kept for the next one. */
export const RETIRED_GRANT_KEY_PREFIX = 'halvo-retired-room-grant:'
/** sessionStorage, followed by room and participant id. */
export const VISIT_PROOF_KEY_PREFIX = 'halvo-visit-proof:'
/** sessionStorage, followed by the room id: the token for a room's password, written by its prompt. */
export const ROOM_PASSWORD_KEY_PREFIX = 'halvo-room-pw:'
