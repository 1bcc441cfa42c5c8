import { textOf } from '@protocol/fields'
import { LARGEST_PHOTO_BYTES } from '../../accounts/users/photoRoute'
import type { User } from '../../accounts/users/users'
import type { Platform } from '../../platform'
import type { StoredFile } from '../../services/files/fileStore'
import { contentTypeOf } from '../../services/files/fileTypes'

/**
 * Excludes SVGs: one of a kilobyte can repeat its parts so often that all pages freeze for good.
 * Also excludes huge files, which pages would load while people talk.
 */
const isPhoto = ({ key, size }: StoredFile) =>
  contentTypeOf(key) !== 'image/svg+xml' && size <= LARGEST_PHOTO_BYTES

/** Every page in a room loads the pictures of its people, so they are files of this platform and of no other server. */
export function pictureOf({ files }: Pick<Platform, 'files'>, user: User | null | undefined): string | null {
  const [, key] = /\/api\/files\/([\w.-]+)$/.exec(textOf(user?.logo) || textOf(user?.avatarUrl)) ?? []
  const file = key ? files.find(key) : null
  return file && isPhoto(file) ? files.urlOf(file) : null
}
