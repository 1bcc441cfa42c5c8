import { readStorageItem, removeStorageItem, writeStorageItem } from '@/lib/platform/storage'

const KEY = 'launched-session'

/** The scheduled session, with its room, that this tab last hosted. */
export const readLaunchedSession = (): string | null => readStorageItem('sessionStorage', KEY)

export const keepLaunchedSession = (launched: string) => writeStorageItem('sessionStorage', KEY, launched)

/** To be called at the console: somebody who opens a room from there starts anew. */
export const forgetLaunchedSession = () => removeStorageItem('sessionStorage', KEY)
