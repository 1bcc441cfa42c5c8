import { randomBytes } from 'node:crypto'
import { existsSync, readFileSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { StartProblem } from './database'

const SECRET = /^[0-9a-f]{64}$/

const readSecret = (file: string) => (existsSync(file) ? readFileSync(file, 'utf8').trim() : '')

/**
 * Reads a secret of this installation, or creates it at the first start. An incomplete file, left
 * by a full disk, is replaced: everybody could guess an empty secret.
 */
export function openInstallationSecret(dataFolder: string, name: string): Buffer {
  const file = join(dataFolder, name)
  const kept = readSecret(file)
  if (SECRET.test(kept)) return Buffer.from(kept, 'hex')
  const secret = randomBytes(32)
  writeFileSync(file, secret.toString('hex'), { mode: 0o600 })
  return secret
}

/** Refuses a data folder whose records were copied without the secret that they need. */
export function needInstallationSecret(dataFolder: string, name: string) {
  const file = join(dataFolder, name)
  if (SECRET.test(readSecret(file))) return
  throw new StartProblem(
    `${file} is missing or damaged. Copy it from where the records in this folder came from: without it, no link of a registrant or signer works, and no authenticator app. To go on without it, write 64 random digits into that file.`,
  )
}
