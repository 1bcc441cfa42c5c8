import { firstField, idText, numberOf, recordOf, textOf, type AnyRecord, firstFilled } from '@protocol/fields'
import { oneDecimal } from '@/lib/language/oneDecimal'
import { assetKindText } from '../../records/common/elementFromFile'
import { elementKey, fileAddressOf } from '../../records/common/elementRecord'
import { withoutExtension, type PickedFile } from '../shared/files/mediaFiles'

export type AssetKind = 'image' | 'video' | 'audio' | 'document'

const MEDIA_EXTENSIONS = [
  ['image', /\.(png|jpe?g|gif|webp|svg)(\?|$)/],
  ['video', /\.(mp4|mov|webm|m4v)(\?|$)/],
  ['audio', /\.(mp3|wav|m4a|aac|ogg)(\?|$)/],
] as const

const mediaKindOf = (type: string) =>
  MEDIA_EXTENSIONS.find(([kind]) => type === kind || type.startsWith(`${kind}/`))?.[0]

/** The kind of an asset, by what it says and else by its address. */
export function classifyAssetKind(asset: AnyRecord): AssetKind {
  const type = assetKindText(asset)
  const address = fileAddressOf(asset).toLowerCase()
  const said = mediaKindOf(type) ?? (/pdf|document|^font$/.test(type) ? 'document' : undefined)
  return said ?? MEDIA_EXTENSIONS.find(([, extension]) => extension.test(address))?.[0] ?? 'document'
}

const sizeOf = (asset: AnyRecord) =>
  numberOf(firstField(asset, 'file_size', 'fileSize') ?? recordOf(asset.metadata).file_size)

/** A file of the media library as its dialog shows it. */
export function readAsset(record: AnyRecord) {
  const id = elementKey(record)
  return {
    id,
    name: textOf(record.name),
    kind: classifyAssetKind(record),
    url: fileAddressOf(record),
    sizeBytes: sizeOf(record),
    folder: idText(firstField(record, 'folder', 'folderId', 'folder_id')),
    /** The file of a stage element is deleted only with its element; a colleague's may be read-only. */
    isDeletable: record.source !== 'element' && !id.startsWith('element_') && record.readOnly !== true,
    record,
  }
}

export type Asset = ReturnType<typeof readAsset>

/** The record that lists an uploaded file in the media library. */
export const assetRecordOf = (file: File, url: string, folder: string | null) => ({
  name: withoutExtension(file.name),
  type: mediaKindOf(file.type) ?? 'document',
  url,
  file_url: url,
  file_size: file.size,
  mime_type: file.type,
  folder,
})

/** A chosen asset as editors take a file. */
export function pickedFileOf(record: AnyRecord): PickedFile {
  const { url, name, sizeBytes } = readAsset(record)
  const duration = Math.round(numberOf(record.duration ?? recordOf(record.metadata).duration))
  return {
    url,
    name,
    fileName: name,
    sizeBytes,
    type: firstFilled(record.mime_type, record.mimeType),
    duration,
    record,
  }
}

/** "N/A", "850 KB" or "4.2 MB". */
export function formatAssetSize(bytes: number): string {
  if (!bytes) return 'N/A'
  return bytes < 1024 ** 2 ? `${Math.round(bytes / 1024)} KB` : `${oneDecimal(bytes / 1024 ** 2)} MB`
}

/** What the file chooser offers for each kind. */
export const ACCEPTED_ASSETS: Readonly<Record<AssetKind, string>> = {
  image: 'image/*',
  video: 'video/*',
  audio: 'audio/*',
  document: [
    '.pdf,application/pdf,.doc,.docx,.ppt,.pptx,application/msword',
    'application/vnd.openxmlformats-officedocument.wordprocessingml.document',
    'application/vnd.ms-powerpoint',
    'application/vnd.openxmlformats-officedocument.presentationml.presentation',
  ].join(','),
}
