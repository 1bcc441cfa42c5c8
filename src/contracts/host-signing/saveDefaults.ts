/*
 * Saves the marks of a finished plan to the user's signature profile as the new defaults, one kind
 * after another. The state of each save lives in the attempt, so a later call skips what is saved
 * and repeats an unconfirmed save with the same command. An error that is not a version conflict
 * ends the loop, and the kinds after it are not tried.
 */
import type { ContractViewField } from '@protocol/contracts/records'
import { type SavedSignatureKind, SIGNATURE_IMAGE_MAX_BYTES } from '@protocol/contracts/savedSignatures'
import { text, translate } from '@/lib/language/translate'
import { contractErrorCode, refuseUnless } from '../core/client/errors'
import { pngToBase64 } from '../core/signature/pngText'
import type { CheckedValue } from '../signing/session/readSigningDetails'
import type { HostSignAttempt } from './hostSignAttempt'
import type { SigningRun } from './signCopies'

const LABELS = { signature: text('Contract signature'), initials: text('Contract initials') }

async function entryOf({ plan }: SigningRun, kind: SavedSignatureKind, mark: Extract<CheckedValue, object>) {
  const entry = { kind, label: translate(LABELS[kind]), makeDefault: true }
  if (mark.method === 'typed') return { ...entry, text: mark.text, font: mark.font }
  // The plan holds a drawn mark only by its digest; the picture itself is in `drawings` under that
  // key.
  const png = plan.drawings.get(mark.sha256)
  refuseUnless(png && png.size <= SIGNATURE_IMAGE_MAX_BYTES, 'saved_signature_too_large')
  return { ...entry, method: mark.method, image: await pngToBase64(png) }
}

/** Keeps what was signed with as the user's defaults. `fields` holds one of the host's fields for each kind to keep. */
export async function saveDefaults(
  run: SigningRun,
  fields: readonly ContractViewField[],
  { profileSaves }: HostSignAttempt,
) {
  const { api, plan, signal } = run
  // The profile is read anew for each stamp, because a save names the version it expects to
  // change.
  const freshStamp = async () => {
    const { version, operationEpoch } = await api.getSignatureProfile(signal)
    return { expectedVersion: version, operationEpoch, requestKey: crypto.randomUUID() }
  }
  for (const { id, type } of fields) {
    const kind = type === 'initials' ? type : 'signature'
    const mark = plan.value.values[id]
    // An optional field that was left empty has no mark to keep.
    if (typeof mark !== 'object') continue
    const marker = JSON.stringify(mark)
    // An earlier save counts only for the very same mark. If the host has signed with another
    // since, a new command with a new request key is built.
    const known = profileSaves[kind]?.marker === marker ? profileSaves[kind] : undefined
    if (known?.isSaved) continue
    const save = known ?? {
      marker,
      command: { ...(await entryOf(run, kind, mark)), ...(await freshStamp()) },
    }
    // Stored before the call, so that a save whose answer is lost can be repeated with the same
    // request key.
    profileSaves[kind] = save
    await api.saveProfileSignature(save.command, signal).catch(async (error: unknown) => {
      // The profile has changed since it was read. The same entry is sent once more with a fresh
      // stamp; a second conflict is passed on to the caller.
      if (contractErrorCode(error) !== 'profile_version_conflict') throw error
      // This changes the object that `profileSaves` already holds, so a later repeat uses the new
      // stamp too.
      save.command = { ...save.command, ...(await freshStamp()) }
      await api.saveProfileSignature(save.command, signal)
    })
    profileSaves[kind] = { ...save, isSaved: true }
  }
}
