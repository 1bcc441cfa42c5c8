import type { ControlEntry, PlaceEntry } from './Place'

/** Small marks beside the session's title: recording, live, captions, the phone's audio. */
export const TOP_BAR_STATUS: readonly PlaceEntry[] = []

/** What concerns the whole room, at the right of the top bar: rewards, recording, going live, webinar, lobby, lock. */
export const TOP_BAR_CONTROLS: readonly ControlEntry[] = []
