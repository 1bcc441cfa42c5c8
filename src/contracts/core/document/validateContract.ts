/*
 * Collects what keeps a draft from being saved, as a list that is empty when nothing does. Each
 * group of checks is a generator that yields problems as it meets them, and `validateContract`
 * joins the groups in a fixed order. `sentCopy` is handed down to them: a copy needs no storage
 * key, folder or participant, but its expiry must not have passed. The draft is only read.
 */
import { isContractExpired } from '@protocol/contracts/expiry'
import {
  CONTRACT_MAX_FIELDS,
  CONTRACT_MAX_PAGES,
  CONTRACT_MAX_ROLES,
  isDigest,
} from '@protocol/contracts/formats'
import type { ContractTemplateRole } from '@protocol/contracts/records'
import { trimmedTextOf } from '@protocol/fields'
import { text } from '@/lib/language/text'
import { serverNow } from '@/lib/time/serverNow'
import { CONSENT_TEXT_MAX_LENGTH, type ContractDraft } from './contractDraft'
import { isContractFieldType, liesOnPage } from './fields'
import { isValidContractEmail } from './isValidContractEmail'

const MOST = { nameLength: 200, storageKeyLength: 500, labelLength: 200 }

/** Something that keeps a draft from being saved. */
export interface ContractProblem {
  /** What to highlight: a part of the form, a role's id or a field's id. */
  key: string
  /** The editor's step that mends it: 1 fields, 2 recipients, 3 settings. */
  step?: 1 | 2 | 3
  /** In English, complete. */
  message: string
  /** The same for the translator: `t(sentence, values)`. */
  sentence: string
  values?: Record<string, string | number>
}

/**
 * Fills the English message and keeps the sentence with its values for translation. Every
 * placeholder needs a value, or the message reads "undefined" there. With `max` at 1000, "up to
 * {max} characters" becomes "up to 1000 characters".
 */
function problem(
  key: string,
  step: ContractProblem['step'],
  sentence: string,
  values?: ContractProblem['values'],
): ContractProblem {
  // A replacer function inserts the value literally, so a `$&` in a role's name has no special
  // effect.
  const message = sentence.replace(/\{(\w+)\}/g, (_, name: string) => String(values?.[name]))
  return { key, ...(step && { step }), message, sentence, ...(values && { values }) }
}

/**
 * Blanks alone don't count as filled, yet they count towards the length, which is measured
 * untrimmed.
 */
const isFilled = (value: unknown, longest: number) =>
  typeof value === 'string' && value.trim() !== '' && value.length <= longest

function isReadable(document: ContractDraft['document'], sentCopy: boolean): boolean {
  if (!document) return false
  const { storageKey, sha256, pages } = document
  if (!sentCopy && !isFilled(storageKey, MOST.storageKeyLength)) return false
  // Widths and heights go into one list, so that a single test refuses zero, negative, infinite
  // and NaN sizes.
  const sizes = pages.flatMap(({ width, height }) => [width, height])
  const hasPages = pages.length > 0 && pages.length <= CONTRACT_MAX_PAGES
  return isDigest(sha256) && hasPages && sizes.every((size) => Number.isFinite(size) && size > 0)
}

function* documentProblems({ name, folderId, document }: ContractDraft, sentCopy: boolean) {
  if (!isFilled(name, MOST.nameLength))
    yield problem('name', undefined, text('Enter a contract name (up to 200 characters).'))
  if (!sentCopy && !folderId) yield problem('folder', undefined, text('Choose a folder for this contract.'))
  if (!isReadable(document, sentCopy))
    yield problem('document', undefined, text('Upload a readable PDF before continuing.'))
}

/**
 * One role can yield several problems under the same key, so keys in the result may repeat.
 */
function* roleProblems(role: ContractTemplateRole, isRepeated: boolean, fields: ContractDraft['fields']) {
  const { roleId, name } = role
  if (!roleId || isRepeated || !trimmedTextOf(name))
    yield problem(roleId, 2, text('Each recipient needs a unique ID and a role name.'))
  if (role.email && !isValidContractEmail(role.email))
    yield problem(roleId, 2, text('Check the email for {name}.'), { name })
  // A member id is 24 lowercase hexadecimal digits; a missing one is tested as an empty text and
  // fails.
  if (role.kind === 'team' && !/^[0-9a-f]{24}$/.test(role.memberUserId ?? ''))
    yield name
      ? problem(roleId, 2, text('Choose the team member who signs as {name}.'), { name })
      : problem(roleId, 2, text('Choose the team member who signs as this Host team role.'))
  // An optional signature field is not enough, since the role could then finish without signing.
  if (!fields.some((field) => field.roleId === roleId && field.type === 'signature' && field.required))
    yield problem(roleId, 1, text('Add a required Signature field for {name}.'), { name })
}

function* recipientProblems({ recipients, fields }: ContractDraft, sentCopy: boolean) {
  // The sentence spells out its number, so it has to change together with `CONTRACT_MAX_ROLES`.
  if (recipients.length === 0 || recipients.length > CONTRACT_MAX_ROLES)
    yield problem('recipients', 2, text('Use between 1 and 20 recipients.'))
  // An id is added after its role was checked. Of `host`, `tenant`, `host`, only the third is
  // therefore reported as repeated.
  const seen = new Set<string>()
  for (const role of recipients) {
    yield* roleProblems(role, seen.has(role.roleId), fields)
    seen.add(role.roleId)
  }
  // Host and team roles don't count here, so a template with a host alone is refused.
  if (!sentCopy && !recipients.some(({ kind }) => kind === 'signer'))
    yield problem('recipients', 2, text('Add at least one Participant role.'))
}

function* fieldProblems({ fields, recipients, document }: ContractDraft) {
  if (fields.length > CONTRACT_MAX_FIELDS)
    yield problem('fields', undefined, text('Use no more than 200 fields.'))
  const seen = new Set<string>()
  for (const field of fields) {
    const isAssigned = recipients.some(({ roleId }) => roleId === field.roleId)
    const isKnown = isContractFieldType(field.type) && typeof field.required === 'boolean'
    // Without a document there are zero pages, and every field counts as misplaced.
    const isPlaced = liesOnPage(field, document?.pages.length ?? 0)
    // A missing or repeated id, an unknown role, a wrong type and a bad position share one
    // problem, so a field is reported once for all of them. A label that is too long adds a
    // second.
    if (!field.id || seen.has(field.id) || !isAssigned || !isKnown || !isPlaced)
      yield problem(field.id, undefined, text('Fix this field’s assignment or position.'))
    seen.add(field.id)
    const label = field.label ?? ''
    if (typeof label !== 'string' || label.length > MOST.labelLength)
      yield problem(field.id, undefined, text('Use a field label up to 200 characters.'))
  }
}

function* settingsProblems({ settings, expiresAt }: ContractDraft, sentCopy: boolean) {
  const areKnown =
    typeof settings.sequential === 'boolean' &&
    typeof settings.allowProposals === 'boolean' &&
    ['typed', 'drawn', 'either'].includes(settings.signatureMethod) &&
    ['modal', 'fullscreen'].includes(settings.displaySize)
  if (!areKnown) yield problem('settings', 3, text('Choose valid contract settings.'))
  // Undefined stands for the default agreement and passes. An empty text is a problem, because a
  // text of the contract's own must say something.
  if (settings.consentText !== undefined && !isFilled(settings.consentText, CONSENT_TEXT_MAX_LENGTH)) {
    const sentence = text('Enter signer agreement text (up to {max} characters), or reset it to the default.')
    yield problem('consent', 3, sentence, { max: CONSENT_TEXT_MAX_LENGTH })
  }
  // A template may keep a date that has passed: only its copies have links.
  const isWrong = sentCopy
    ? isContractExpired(expiresAt, serverNow())
    : expiresAt !== null && Number.isNaN(Date.parse(expiresAt))
  // In a template, null passes as no fixed date, while a text that `Date.parse` can't read is
  // refused.
  if (isWrong) yield problem('expiry', 3, text('Choose a valid link expiry.'))
}

/** All problems of a draft, in the order of the editor. `sentCopy` says that it edits a copy that was sent already. */
export function validateContract(draft: ContractDraft, { sentCopy = false } = {}): ContractProblem[] {
  // Spreading runs each generator to its end, so the editor gets all problems at once and not just
  // the first.
  return [
    ...documentProblems(draft, sentCopy),
    ...recipientProblems(draft, sentCopy),
    ...fieldProblems(draft),
    ...settingsProblems(draft, sentCopy),
  ]
}
