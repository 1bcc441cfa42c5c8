import { readStorageItem, removeStorageItem, writeStorageItem } from '@/lib/platform/storage'

const KEY = 'launched-session'

/** The scheduled session for which this tab has last been in a room as a host, with the room. */
export const readLaunchedSession = (): string | null => readStorageItem('sessionStorage', KEY)

export const keepLaunchedSession = (launched: string) => writeStorageItem('sessionStorage', KEY, launched)

/** Whoever has been at the console since has come anew for what they open there. */
export const forgetLaunchedSession = () => removeStorageItem('sessionStorage', KEY)
