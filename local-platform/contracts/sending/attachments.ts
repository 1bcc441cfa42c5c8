import { isPdfBytes } from '@protocol/contracts/formats'
import {
  CONTRACT_ATTACHMENT_MAX_BYTES,
  CONTRACT_MAX_ATTACHMENTS,
  type ContractAttachment,
} from '@protocol/contracts/sending'
import type { Platform } from '../../platform'
import { findFile, keepFile } from '../contractFiles'
import { refuseUnless } from '../refusals'
import { saveUpload } from '../saveUpload'

const beginsWith = (bytes: Buffer, hex: string) => bytes.toString('hex', 0, hex.length / 2) === hex

/** The kind of file by its content, whatever its name says. */
function endingOf(bytes: Buffer) {
  if (isPdfBytes(bytes)) return 'pdf'
  if (beginsWith(bytes, '89504e470d0a1a0a')) return 'png'
  if (beginsWith(bytes, 'ffd8ff')) return 'jpg'
  return beginsWith(bytes, '504b0304') && bytes.includes('word/') ? 'docx' : null
}

/** The name that a recipient sees: no path, no controls, and the ending that the content has. */
function safeName(name: string, ending: string): string {
  const stem = name
    .replace(/\.\w{1,5}$/, '')
    .replace(/[\p{C}"<>:*?|\\/]/gu, '')
    .trim()
  return `${stem.slice(0, 100) || 'attachment'}.${ending}`
}

/** The account's files behind these attachments; together they may weigh what one may. */
export function needAttachments(
  platform: Platform,
  ownerId: string,
  attachments: readonly Pick<ContractAttachment, 'id' | 'name'>[],
  moreBytes = 0,
) {
  const files = attachments.map(({ id, name }) => {
    const [sha256 = '', ending = ''] = id.split('.')
    const file = findFile(platform, { ownerId, purpose: 'attachment' }, sha256)
    refuseUnless(file && file.key.endsWith(`.${ending}`), 'invalid_attachment')
    return { name: safeName(name, ending), key: file.key, size: file.size }
  })
  const total = files.reduce((sum, { size }) => sum + size, moreBytes)
  refuseUnless(total <= CONTRACT_ATTACHMENT_MAX_BYTES, 'invalid_attachment')
  return files.map(({ name, key }) => ({ name, key }))
}

/** Stores an attachment, if there is room for it beside the `heldIds` of the same send. */
export async function keepAttachment(
  platform: Platform,
  ownerId: string,
  { name, bytes, heldIds }: { name: string; bytes: Buffer; heldIds: readonly string[] },
): Promise<ContractAttachment> {
  const ending = endingOf(bytes)
  refuseUnless(ending && heldIds.length < CONTRACT_MAX_ATTACHMENTS, 'invalid_attachment')
  needAttachments(
    platform,
    ownerId,
    heldIds.map((id) => ({ id, name: '' })),
    bytes.length,
  )
  const { sha256, size } = await saveUpload(ownerId, () =>
    keepFile(platform, { ownerId, purpose: 'attachment' }, `attachment.${ending}`, bytes),
  )
  return { id: `${sha256}.${ending}`, name: safeName(name, ending), size }
}
