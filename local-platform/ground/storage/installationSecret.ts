import { randomBytes } from 'node:crypto'
import { existsSync, readFileSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'

/**
 * A secret of this installation, made up at its first start. A file that a full disk cut short holds none: taken as
 * it is, it would be a secret that everybody can guess.
 */
export function openInstallationSecret(dataFolder: string, name: string): Buffer {
  const file = join(dataFolder, name)
  const kept = existsSync(file) ? readFileSync(file, 'utf8').trim() : ''
  if (/^[0-9a-f]{64}$/.test(kept)) return Buffer.from(kept, 'hex')
  const secret = randomBytes(32)
  writeFileSync(file, secret.toString('hex'), { mode: 0o600 })
  return secret
}
