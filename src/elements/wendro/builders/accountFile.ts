import { firstField, numberOf, recordOf, textOf, firstText } from '@protocol/fields'
import { formatMediaFileSize } from '../../editors/shared/files/mediaFiles'

const metadataOf = (file: unknown) => recordOf(recordOf(file).metadata)

/** The link of a file of the account; empty for no file. */
export const assetFileUrl = (file: unknown): string =>
  firstText(file, 'file_url', 'fileUrl', 'url', 'download_url', 'downloadUrl') ||
  firstText(metadataOf(file), 'url')

export const assetFileName = (file: unknown): string =>
  firstText(file, 'name', 'file_name', 'fileName') || firstText(metadataOf(file), 'name')

/** A fact about the file, which may stand on its record or in its metadata. */
export const assetFact = (file: unknown, ...names: string[]): unknown =>
  firstField(recordOf(file), ...names) ?? firstField(metadataOf(file), ...names)

/** The file's size as editors show it; empty when it is not known. */
export function assetSizeText(file: unknown): string {
  const size = assetFact(file, 'file_size', 'fileSize')
  return numberOf(size) > 0 ? formatMediaFileSize(numberOf(size)) : textOf(size)
}
