/*
 * Tells whether the running app is signed by a team, by running codesign on it and reading the
 * key=value lines of its output. Other platforms pass without a check, and a failed run counts as
 * unsigned.
 */
import { existsSync } from 'node:fs'
import { resolve } from 'node:path'
import type { Runtime } from '../runtime/Runtime'

const SIGNATURE_TIMEOUT_MS = 5_000

/** macOS installs updates only into apps that a team has signed. */
export async function isSignedMacApp({ platform, execPath, runProgram }: Runtime): Promise<boolean> {
  if (platform !== 'darwin') return true
  const question = ['--display', '--verbose=2', getMacAppBundlePath(execPath)]
  try {
    const { stdout, stderr } = await runProgram('/usr/bin/codesign', question, SIGNATURE_TIMEOUT_MS)
    return isSignedMacCodeSignOutput(`${stdout}\n${stderr}`)
  } catch (error) {
    console.warn('[desktop:update] Could not verify macOS code signature; skipping automatic updates:', error)
    return false
  }
}

function getMacAppBundlePath(execPath: string): string {
  // Three steps up from /Applications/App.app/Contents/MacOS/App lead to /Applications/App.app.
  const bundle = resolve(execPath, '../../..')
  return bundle.endsWith('.app') && existsSync(bundle) ? bundle : execPath
}

export function isSignedMacCodeSignOutput(output: string): boolean {
  const valuesOf = (key: string) =>
    output.split(/\r?\n/).flatMap((line) => {
      // A value may hold more equals signs, so the rest is joined again: a=b=c gives b=c.
      const [name = '', ...value] = line.split('=')
      return name.trim() === key && value.length > 0 ? [value.join('=').trim()] : []
    })
  // An ad-hoc signature names no team, so it rules the app out whatever the other lines say.
  if (valuesOf('Signature').some((value) => value.toLowerCase() === 'adhoc')) return false
  if (!valuesOf('Authority').some(Boolean)) return false
  return valuesOf('TeamIdentifier').some((team) => team !== '' && team.toLowerCase() !== 'not set')
}
