import { chmodSync, mkdirSync, statSync } from 'node:fs'

const OWNERS_ALONE = 0o700

/** Makes a folder into which only its owner may look, and closes one that was open to other users of the machine. */
export function makeOwnFolder(folder: string) {
  mkdirSync(folder, { recursive: true, mode: OWNERS_ALONE })
  if ((statSync(folder).mode & 0o077) === 0) return
  try {
    chmodSync(folder, OWNERS_ALONE)
  } catch (error) {
    // Some disks know no rights, and a folder may be somebody else's: the platform still works there.
    console.error(`Other users of this machine may be able to read ${folder}:`, error)
  }
}
