import { readFile } from 'node:fs/promises'
import type { FastifyInstance } from 'fastify'
import { MB } from '../../ground/http/bodyLimits'
import { badRequest } from '../../ground/refusal'
import type { Platform } from '../../platform'
import { receiveUpload } from '../../services/files/receiveUpload'

export const LARGEST_PHOTO_BYTES = 3 * MB
/** How a JPEG and a PNG file begin. */
const PHOTO_START = /^(ffd8ff|89504e47)/

/** Takes a profile photo. It is the person's own file, whatever workspace they work in. */
export function photoRoute(api: FastifyInstance, { callers, files }: Platform) {
  api.post('/upload/avatar', async (request) => {
    const rules = {
      field: 'avatar',
      ownerId: callers.need(request).user.id,
      largestBytes: LARGEST_PHOTO_BYTES,
    }
    const [photo, ...surplus] = (await receiveUpload(request, files, rules)).files
    for (const file of surplus) files.remove(file)
    if (!photo) throw badRequest('Please choose a file.')
    if (!PHOTO_START.test((await readFile(files.pathOf(photo))).toString('hex', 0, 4))) {
      files.remove(photo)
      throw badRequest('Profile photo must be a JPG or PNG image.')
    }
    return { success: true, url: files.urlOf(photo) }
  })
}
