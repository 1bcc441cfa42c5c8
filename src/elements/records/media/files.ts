import { recordOf, trimmedTextOf, firstText } from '@protocol/fields'

/** Whether an address ends in ".pdf", or has it just before its query or fragment. */
export const isPdfUrl = (address: unknown): boolean => /\.pdf($|[?#])/i.test(trimmedTextOf(address))

/** The address of a slide's or a picture's image. */
export const pickImageUrl = (item: unknown): string => firstText(item, 'image_url', 'imageUrl', 'url')

/** The address of an element's file, which may stand on the element or in its data. */
export const pickFileUrl = (element: unknown): string =>
  firstText(element, 'file_url', 'fileUrl') || firstText(recordOf(element).data, 'fileUrl', 'file_url')

/** What follows the last dot of a file name or of an address's path, in lower case. */
export function extensionOf(nameOrAddress: string): string {
  const name = /^(https?:)?\//i.test(nameOrAddress) ? nameOrAddress.replace(/[?#].*$/s, '') : nameOrAddress
  return /\.([^./]+)$/.exec(name)?.[1]?.toLowerCase() ?? ''
}
