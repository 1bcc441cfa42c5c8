/** Asks the person whether the editor's unsaved work may be lost; true when they agree. */
export type AskToDiscard = () => Promise<boolean>

/**
 * The questions of all editors with unsaved work, by the editor's id, the newest last. Editors that
 * aren't in here don't hold up leaving.
 */
export const unsavedWork = new Map<string, AskToDiscard>()
