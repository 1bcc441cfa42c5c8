import { isBase64, SIGNATURE_PROFILE_MAX_BYTES } from '@protocol/contracts/formats'
import * as read from '@protocol/contracts/readers'
import { SIGNATURE_FONTS } from '@protocol/contracts/records'
import {
  type ContractSignatureProfile,
  MAX_SAVED_SIGNATURES,
  SAVED_SIGNATURE_KINDS,
  type SavedSignatureEntry,
  type SavedSignatureKind,
  SIGNATURE_IMAGE_MAX_BYTES,
} from '@protocol/contracts/savedSignatures'
import { recordOf } from '@protocol/fields'
import { recordKind } from '../../ground/storage/records'
import type { Platform } from '../../platform'
import { readSent, refuseUnless } from '../refusals'
import { isUsablePng } from '../signing/isUsablePng'

/** A user's saved signatures and initials. They are the user's own, not the workspace's. */
export interface Profile {
  version: number
  entries: SavedSignatureEntry[]
  defaults: Partial<Record<SavedSignatureKind, string>>
  /** Of the latest changes: a repeat of one of them does nothing. */
  requestKeys: string[]
}

/** A profile is never started again, so all changes are of one epoch. */
export const OPERATION_EPOCH = 1

export const PROFILES = recordKind<Profile>('contract-signature-profile')

export const readProfile = ({ records }: Platform, userId: string): Profile & { id?: string } =>
  records.of(PROFILES).find({ ownerId: userId }) ?? { version: 0, entries: [], defaults: {}, requestKeys: [] }

export const showProfile = ({ version, entries, defaults }: Profile): ContractSignatureProfile => ({
  version,
  operationEpoch: OPERATION_EPOCH,
  entries,
  defaultSignatureId: defaults.signature ?? null,
  defaultInitialsId: defaults.initials ?? null,
})

const label = (value: unknown) => read.filledText(100)(value).trim()
const ENTRY = { kind: read.choice(SAVED_SIGNATURE_KINDS), label }
const TYPED = read.shape({ ...ENTRY, text: read.filledText(200), font: read.choice(SIGNATURE_FONTS) })
const PICTURE = read.shape({
  ...ENTRY,
  method: read.choice(['drawn', 'uploaded']),
  image: read.passing(isBase64),
})
const EDIT = read.shape({ label: read.optional(label), makeDefault: read.optional(read.flag) })

function readEntry(id: string, sent: unknown): SavedSignatureEntry {
  if (recordOf(sent).image === undefined) return { id, method: 'typed', ...readSent(TYPED, sent) }
  const picture = readSent(PICTURE, sent)
  const bytes = Buffer.from(picture.image, 'base64')
  refuseUnless(bytes.length <= SIGNATURE_IMAGE_MAX_BYTES, 'saved_signature_too_large')
  refuseUnless(isUsablePng(bytes), 'invalid_signature_png')
  return { id, mimeType: 'image/png', ...picture }
}

function needEntry({ entries }: Profile, entryId: unknown): SavedSignatureEntry {
  const entry = entries.find(({ id }) => id === entryId)
  refuseUnless(entry, 'signature_not_found')
  return entry
}

/** Room for renaming every entry afterwards. */
const SPARE_BYTES = 16 * 1024

/** The first entry of a kind becomes its default, and so does one that asks for it. */
export function addEntry(profile: Profile, id: string, sent: unknown): Profile {
  const entry = readEntry(id, sent)
  const entries = [...profile.entries, entry]
  // A profile that outgrew the client's limit could never be read again.
  const fits = Buffer.byteLength(JSON.stringify(entries)) <= SIGNATURE_PROFILE_MAX_BYTES - SPARE_BYTES
  refuseUnless(fits && entries.length <= MAX_SAVED_SIGNATURES, 'profile_full')
  const isDefault = !profile.defaults[entry.kind] || recordOf(sent).makeDefault === true
  return { ...profile, entries, defaults: { ...profile.defaults, ...(isDefault && { [entry.kind]: id }) } }
}

export function editEntry(profile: Profile, id: string, sent: unknown): Profile {
  const entry = needEntry(profile, id)
  const { label: newLabel = entry.label, makeDefault } = readSent(EDIT, sent)
  return {
    ...profile,
    entries: profile.entries.map((one) => (one === entry ? { ...one, label: newLabel } : one)),
    defaults: { ...profile.defaults, ...(makeDefault && { [entry.kind]: id }) },
  }
}

/** A default that goes must name its successor, while its list has other entries. */
export function deleteEntry(profile: Profile, id: string, sent: unknown): Profile {
  const { kind } = needEntry(profile, id)
  const entries = profile.entries.filter((entry) => entry.id !== id)
  if (profile.defaults[kind] !== id) return { ...profile, entries }
  const others = entries.filter((entry) => entry.kind === kind)
  const successor = others.find((entry) => entry.id === recordOf(sent).replacementDefaultId)
  refuseUnless(successor || others.length === 0, 'invalid_request')
  return { ...profile, entries, defaults: { ...profile.defaults, [kind]: successor?.id } }
}
