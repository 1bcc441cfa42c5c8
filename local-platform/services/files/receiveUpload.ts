import type { FastifyRequest } from 'fastify'
import { textOf } from '@protocol/fields'
import { text } from '@/lib/language/text'
import { badRequest } from '../../ground/refusal'
import type { Stored } from '../../ground/storage/records'
import { countDots, MAX_DOTS } from './countDots'
import type { FileStore, StoredFile } from './fileStore'

export interface Upload {
  files: Stored<StoredFile>[]
  fields: Record<string, string>
}

interface UploadRules {
  field: string
  ownerId: string | null
  /** The limit for each file. Larger ones are refused with 413 as soon as the limit is reached. */
  largestBytes?: number
  /** A form with more of them is refused. */
  mostFiles?: number
  /** The files get no open address. */
  isGuarded?: boolean
  chatRoomId?: string
  isInChat?: true
  chatAuthor?: string
}

/** Stores the files of a form that came in the named field, and reads the form's texts. */
export async function receiveUpload(
  request: FastifyRequest,
  store: FileStore,
  { field, ownerId, largestBytes, mostFiles, ...more }: UploadRules,
): Promise<Upload> {
  if (!request.isMultipart()) throw badRequest('Please choose a file.')
  const upload: Upload = { files: [], fields: {} }
  const limits = {
    ...(largestBytes !== undefined && { fileSize: largestBytes }),
    ...(mostFiles !== undefined && { files: mostFiles }),
  }
  try {
    for await (const part of request.parts({ limits })) {
      if (part.type === 'field') upload.fields[part.fieldname] = textOf(part.value)
      else if (part.fieldname === field) {
        const file = await store.save(part.filename, leavingSpace(store, part.file), ownerId, more)
        upload.files.push(file)
        const dots = await countDots(store.pathOf(file))
        if (dots === Infinity)
          throw badRequest(
            text('Not every browser shows this kind of picture. Please use a JPEG or PNG file.'),
          )
        if (dots > MAX_DOTS)
          throw badRequest(text('This picture has too many pixels to be shown. Please make it smaller.'))
        if (more.chatRoomId) store.noteDots(file, dots)
      } else part.file.resume()
    }
  } catch (error) {
    // A form that breaks off half-way has sent nothing.
    for (const file of upload.files) store.remove(file)
    // Who still sends reads no answer before the end, and their next request would wait behind the rest.
    request.raw.unpipe().resume()
    throw isUnreadableForm(error) ? badRequest('The form cannot be read. Please try again.') : error
  }
  if (upload.files.length === 0) throw badRequest('Please choose a file.')
  return upload
}

/** Checks the free space with each part, because many people may upload at the same time. */
async function* leavingSpace(store: FileStore, content: AsyncIterable<Buffer>) {
  for await (const piece of content) {
    store.needSpace(piece.length)
    yield piece
  }
}

/** The form reader's own errors can only be recognized by their text. */
const isUnreadableForm = (error: unknown) =>
  error instanceof Error &&
  /^(Multipart: |Unexpected end|Part terminated early|Malformed)/.test(error.message)
