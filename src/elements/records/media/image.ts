import { firstField, numberOf, recordOf, textOf, firstText } from '@protocol/fields'
import { isPdfUrl } from './files'

export const IMAGE_MAX_UPLOAD_MB = 25

/** What is known of the picture or PDF of an image element. */
export interface ImageFile {
  name: string
  file_url: string
  fileName: string
  /** In bytes. */
  fileSize: number
  fileType: string
  isPdf: boolean
  folder_id: string
}

/** The data of an image element as its editor writes it. */
export type ImagePayload = Omit<ImageFile, 'folder_id'> & {
  fileUrl: string
  url: string
  /** Empty for a PDF. */
  imageUrl: string
  folder_id: string | null
}

export function readImage(data: unknown): ImageFile {
  const record = recordOf(data)
  const address = firstText(record, 'file_url', 'fileUrl', 'url', 'imageUrl')
  const fileType = firstText(record, 'fileType', 'file_type')
  return {
    name: textOf(record.name),
    file_url: address,
    fileName: firstText(record, 'fileName', 'file_name'),
    fileSize: numberOf(firstField(record, 'fileSize', 'file_size')),
    fileType,
    isPdf: record.isPdf === true || /pdf/i.test(fileType) || isPdfUrl(address),
    folder_id: textOf(record.folder_id),
  }
}

/** The file of a whole element. Older ones hold it beside their data. */
export function readImageElement(element: unknown): ImageFile {
  const outer = recordOf(element)
  const inner = readImage(outer.data)
  return readImage({
    ...inner,
    name: outer.name,
    file_url: inner.file_url || firstText(outer, 'imageUrl', 'file_url', 'fileUrl', 'url'),
    fileType: inner.fileType || outer.fileType,
    isPdf: inner.isPdf || outer.isPdf,
  })
}

export function toImagePayload(file: ImageFile): ImagePayload {
  const { name, file_url: url, isPdf, folder_id } = file
  return {
    ...file,
    name: name.trim(),
    fileUrl: url,
    url,
    imageUrl: isPdf ? '' : url,
    folder_id: folder_id || null,
  }
}
