/** An editor's own question: true when its person agrees to lose the work. */
export type AskToDiscard = () => Promise<boolean>

/** The editors that hold unsaved work, by their id, the newest last. Leaving asks for nothing that is not in here. */
export const unsavedWork = new Map<string, AskToDiscard>()
