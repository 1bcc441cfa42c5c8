import { randomBytes } from 'node:crypto'
import { existsSync, readFileSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'

/**
 * Reads a secret of this installation, or creates it at the first start. An incomplete file, left
 * by a full disk, is replaced: everybody could guess an empty secret.
 */
export function openInstallationSecret(dataFolder: string, name: string): Buffer {
  const file = join(dataFolder, name)
  const kept = existsSync(file) ? readFileSync(file, 'utf8').trim() : ''
  if (/^[0-9a-f]{64}$/.test(kept)) return Buffer.from(kept, 'hex')
  const secret = randomBytes(32)
  writeFileSync(file, secret.toString('hex'), { mode: 0o600 })
  return secret
}
