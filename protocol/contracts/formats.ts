const KIB = 1024
const MIB = 1024 * KIB

export const CONTRACT_PDF_MAX_BYTES = 10 * MIB
export const CONTRACT_FINAL_PDF_MAX_BYTES = 24 * MIB
/** The limit of every JSON answer, and of each request without a smaller one. */
export const CONTRACT_JSON_MAX_BYTES = 256 * KIB
export const CONTRACT_SIGNATURE_PNG_MAX_BYTES = MIB
export const CONTRACT_COMMAND_MAX_BYTES = 64 * KIB
export const CONTRACT_AMENDMENT_MAX_BYTES = 128_000
export const SIGNATURE_PROFILE_MAX_BYTES = MIB

export const CONTRACT_MAX_PAGES = 100
export const CONTRACT_MAX_ROLES = 20
export const CONTRACT_MAX_FIELDS = 200
export const CONTRACT_PROPOSAL_MAX_LENGTH = 8000
export const CONTRACT_AMENDMENTS_MAX_LENGTH = 20_000

const matching =
  (pattern: RegExp) =>
  (value: unknown): value is string =>
    typeof value === 'string' && pattern.test(value)

/** The id of a copy, template, document, folder or account, in either letter case. */
export const isContractId = matching(/^[a-f0-9]{24}$/i)
/** A SHA-256 digest in lowercase. */
export const isDigest = matching(/^[a-f0-9]{64}$/)
export const isProposalId = matching(/^[a-f0-9]{8}(-[a-f0-9]{4}){3}-[a-f0-9]{12}$/)
/** The id of a room, of a live session or of a participant. */
export const isRoomId = matching(/^[\w:-]{1,128}$/)
/** The key of a manager's change. */
export const isIdempotencyKey = matching(/^[\w:-]{8,200}$/)
/** The key of a sign or propose command, or of a signature's upload. */
export const isCommandKey = matching(/^[\w:-]{8,120}$/)
export const isSignerToken = matching(/^[a-f0-9]{24}\.[a-f0-9]{64}$/)
export const isAttachmentId = matching(/^[a-f0-9]{64}\.(pdf|png|jpg|docx)$/)
export const isBase64 = matching(/^[A-Za-z0-9+/]+={0,2}$/)

const RESERVED_WORDS = ['__proto__', 'constructor', 'prototype', 'toString']

/**
 * The id of a role or field. Such ids become keys of records, so "constructor" and the like are
 * refused.
 */
export const isRoleId = (value: unknown): value is string =>
  typeof value === 'string' && /^[\w:-]{1,120}$/.test(value) && !RESERVED_WORDS.includes(value)

export const isRevision = (value: unknown): value is number =>
  Number.isSafeInteger(value) && Number(value) >= 1

/** A text that reads as a date. */
export const isTime = (value: unknown): value is string =>
  typeof value === 'string' && !Number.isNaN(Date.parse(value))

/** An address that may stand in a mail's header: no character in it could add a second one. */
export const isMailboxAddress = (value: unknown): value is string =>
  typeof value === 'string' &&
  value.length <= 254 &&
  /^[^@]+@[^@]+\.[^@]+$/.test(value) &&
  !/[\s\p{Cc}<>"()[\]:;,\\]/u.test(value)

/** Whether the bytes begin as a PDF does. */
export const isPdfBytes = (bytes: Uint8Array): boolean =>
  String.fromCharCode(...bytes.subarray(0, 5)) === '%PDF-'
