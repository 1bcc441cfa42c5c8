/*
 * Registers the routes that list, add and remove the files an account keeps for reuse in its
 * elements. The list merges two sources: stored assets, and files found inside library elements
 * the caller may view, which are worked out afresh on each request. All three routes pass through
 * needLibraryUser first and stay within the account it returns. Removal depends on who added an
 * asset, so creation stores the user's id and listing marks what the caller cannot remove.
 */
import type { FastifyInstance } from 'fastify'
import { choiceOf, cutText, numberOf, recordOf, textOf } from '@protocol/fields'
import { fileAddressOf } from '@/elements/records/common/elementRecord'
import { safeLink } from '@/lib/safety/safeLink'
import { type Caller, isOwnRecord, isRoomScoped } from '../../accounts/users/callers'
import { bodyOf, type IdRequest } from '../../ground/http/fields'
import { badRequest, forbidden, notFound } from '../../ground/refusal'
import { oneOf } from '../../ground/storage/conditions'
import { MADE_BY_HAND, recordKind, type Stored } from '../../ground/storage/records'
import type { Platform } from '../../platform'
import { reachOf } from '../entities/entityReach'
import { LIBRARY } from '../entities/entityRules'
import { ELEMENTS } from './libraryRecords'
import { needLibraryUser } from './needLibraryUser'

const ASSET_TYPES = ['image', 'video', 'audio', 'document'] as const

/** An uploaded file that editors can pick again. */
interface Asset {
  name: string
  type: (typeof ASSET_TYPES)[number]
  url: string
  fileSize: number
  mimeType: string
  /** In seconds. */
  duration?: number
  folder: string | null
  /** Missing on older ones. */
  createdBy?: string
}

export const ASSETS = recordKind<Asset>('element-asset', [], MADE_BY_HAND)

/**
 * The keys also serve as the filter of the element query below, so elements of a type without an
 * entry here are never searched for files.
 */
const ASSET_TYPE_OF_KIND: Readonly<Record<string, Asset['type']>> = {
  image: 'image',
  video: 'video',
  audio: 'audio',
  sound_effect: 'audio',
  presentation: 'document',
}

/** As in the element library, colleagues who work in some rooms can only remove what they have added. */
const mayRemove = (caller: Caller, asset: Stored<Asset>) =>
  !isRoomScoped(caller) || isOwnRecord(caller, asset)

/** The account's shelf of files. */
export function assetRoutes(api: FastifyInstance, platform: Platform) {
  const { records, files } = platform
  const assets = records.of(ASSETS)

  api.get('/element/assets', (request) => {
    const caller = needLibraryUser(platform, request)
    const own = assets.list({ ownerId: caller.accountId }, { descending: true })
    // Starts with the addresses of the stored assets, so a file that is both an asset and part of
    // an element appears once, as the asset.
    const listed = new Set(own.map(({ url }) => url))
    // Files that were uploaded straight into an element can be picked too.
    const ofElements = records
      .of(ELEMENTS)
      .list(
        { ...reachOf(platform, LIBRARY, caller, 'view'), type: oneOf(Object.keys(ASSET_TYPE_OF_KIND)) },
        { descending: true },
      )
      .flatMap(({ id, name, type = '', data = {} }) => {
        const url = fileAddressOf(data)
        // An address that is already listed or has no stored file gives no entry. Each address is
        // noted either way, so when two elements share a file, the first in the list stands for
        // it.
        const file = listed.has(url) ? null : files.findByUrl(url)
        listed.add(url)
        if (!file) return []
        // The file name decides before the element's type: an image element that holds "Plan.PDF"
        // is listed as a document, not as an image.
        const kind = /\.pdf$/i.test(file.name) ? 'document' : ASSET_TYPE_OF_KIND[type]
        return [
          {
            id: `element_${id}`,
            source: 'element',
            name,
            type: kind,
            url,
            fileSize: file.size,
            duration: numberOf(recordOf(data).duration),
          },
        ]
      })
    const wanted = textOf(recordOf(request.query).type)
    // The mark goes on a copy for this answer; the stored asset has no such field.
    const shown = own.map((asset) => (mayRemove(caller, asset) ? asset : { ...asset, readOnly: true }))
    return [...shown, ...ofElements].filter(({ type }) => !wanted || type === wanted)
  })

  api.post('/element/assets', (request, reply) => {
    const { accountId: ownerId, user } = needLibraryUser(platform, request)
    const body = bodyOf(request)
    const url = body.text('fileUrl') || body.text('url')
    if (!safeLink(url) || url.length > 2048) throw badRequest('A file needs a web address.')
    void reply.code(201)
    return assets.create({
      ownerId,
      url,
      name: cutText(body.text('name'), 200),
      type: choiceOf(body.text('type'), ASSET_TYPES, 'document'),
      fileSize: numberOf(body.sent.fileSize ?? body.sent.file_size),
      mimeType: cutText(body.text('mimeType'), 200),
      duration: numberOf(body.sent.duration),
      folder: cutText(body.text('folder'), 100) || null,
      createdBy: user.id,
    })
  })

  // The file itself stays: elements and past sessions may show it.
  api.delete('/element/assets/:id', (request: IdRequest) => {
    const caller = needLibraryUser(platform, request)
    // The account is part of the search, so the id of another account's asset gets the same 404 as
    // an unknown one. The 403 below is for colleagues within the account.
    const asset = assets.find({ id: request.params.id, ownerId: caller.accountId })
    if (!asset) throw notFound()
    if (!mayRemove(caller, asset)) throw forbidden()
    assets.remove(asset.id)
    return { success: true }
  })
}
