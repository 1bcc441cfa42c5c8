import type { ControlEntry } from './Place'

/** What a person does for themselves, under the stage: microphone, camera, share, reactions, hand, layout, settings. */
export const TOOLBAR: readonly ControlEntry[] = []
