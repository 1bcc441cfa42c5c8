/*
 * Loads what a signing link shows and submits the signature for it. Both requests build their path
 * from the token and go out without the visitor's cookies. The answer is turned into a fixed shape
 * whose missing texts are empty.
 */
import { recordOf, textOf } from '@protocol/fields'
import type { DrawnOrTyped } from '@/elements/records/contract'
import { requestJson } from '@/lib/api/requestJson'
import { text } from '@/lib/language/translate'
import { safeLink } from '@/lib/safety/safeLink'

const IMAGE_EXTENSIONS = ['jpg', 'jpeg', 'png', 'gif', 'webp']
const AS_VISITOR = { token: null, credentials: 'omit' } as const

/**
 * Encoding keeps a token with a slash or question mark within one path segment.
 */
const pathOf = (token: string) => `/contract/public-sign/${encodeURIComponent(token)}`

/**
 * Cuts off query and fragment first: "Scan.PDF?v=1" gives "pdf". A name without an ending gives
 * undefined.
 */
const extensionOf = (name: string) => /\.(\w+)$/.exec(name.replace(/[?#].*/, ''))?.[1]?.toLowerCase()

/** What a signing link shows. Its document's address is a web address, or there is no document. */
export function readPublicSignContract(value: unknown) {
  const record = recordOf(value)
  const fileName = textOf(record.fileName)
  const fileUrl = safeLink(record.fileUrl)
  // An unreadable date parses to NaN and becomes null. For `isImage` the address decides, and the
  // file name counts only if the address has no extension.
  return {
    name: textOf(record.name),
    signerName: textOf(record.signerName),
    signerEmail: textOf(record.signerEmail),
    expiresAt: Date.parse(textOf(record.expiresAt)) || null,
    fileName,
    fileUrl,
    /** Stands for what this page shows; the signature names it. */
    documentDigest: textOf(record.documentDigest),
    // The sender may call a file whatever they like.
    isImage: IMAGE_EXTENSIONS.includes(extensionOf(fileUrl ?? '') ?? extensionOf(fileName) ?? ''),
  }
}

export type PublicSignContract = ReturnType<typeof readPublicSignContract>

export async function loadSigningLink(token: string, signal: AbortSignal): Promise<PublicSignContract> {
  const answer = await requestJson(pathOf(token), { ...AS_VISITOR, signal, fallbackText: '' })
  return readPublicSignContract(answer.data ?? answer)
}

export const submitSignature = (
  token: string,
  body: {
    signerName: string
    signatureData: string
    signatureType: DrawnOrTyped
    documentDigest: string
  },
) =>
  requestJson(`${pathOf(token)}/submit`, {
    ...AS_VISITOR,
    method: 'POST',
    body,
    fallbackText: text('Could not save your signature.'),
  })
