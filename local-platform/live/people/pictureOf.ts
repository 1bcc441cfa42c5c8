import { textOf } from '@protocol/fields'
import type { User } from '../../accounts/users/users'
import type { Platform } from '../../platform'
import { contentTypeOf } from '../../services/files/fileTypes'

/**
 * Every page in a room loads the pictures of its people, so they are files of this platform and of no other server. They are
 * photos: an SVG of one kilobyte can repeat its parts so often that all pages stand still for good.
 */
export function pictureOf({ files }: Pick<Platform, 'files'>, user: User | undefined): string | null {
  const [, key] = /\/api\/files\/([\w.-]+)$/.exec(textOf(user?.logo) || textOf(user?.avatarUrl)) ?? []
  const file = key ? files.find(key) : null
  return file && contentTypeOf(file.key) !== 'image/svg+xml' ? files.urlOf(file) : null
}
