/*
 * Serves the folders in which a signed-in person sorts recordings, and moves recordings into and
 * out of them. Routes that name a folder go through needFolder first, so a stranger's folder
 * answers just like one that doesn't exist. Moving a recording goes through changeRecording, which
 * also updates the event's replay and announces the change, while the folder routes write to the
 * records themselves.
 */
import type { FastifyInstance, FastifyRequest } from 'fastify'
import { cutText } from '@protocol/fields'
import { bodyOf, type IdRequest } from '../../ground/http/fields'
import { notFound } from '../../ground/refusal'
import type { Stored } from '../../ground/storage/records'
import type { Platform } from '../../platform'
import { changeRecording } from './changeRecording'
import { needRecording } from './recordingAccess'
import { RECORDING_FOLDERS, type RecordingFolder, RECORDINGS } from './recordingRecords'
import { showRecording } from './showRecording'

const LONGEST_NAME = 80
const DEFAULT_COLOR = '#8B5CF6'

/**
 * Creating and changing share this, so a change replaces both fields: one that sends a new name
 * without a color sets the color back to the default. Short forms such as #fff also fall back to
 * it.
 */
function readFolder(request: FastifyRequest): RecordingFolder {
  const body = bodyOf(request)
  return {
    name: cutText(body.needText('name', 'Give the folder a name.'), LONGEST_NAME),
    color: /^#[\da-f]{6}$/i.test(body.text('color')) ? body.text('color') : DEFAULT_COLOR,
  }
}

const showFolder = ({ id, name, color }: Stored<RecordingFolder>) => ({ id, name, color })

/** Folders are a person's own, as the recordings in them are. */
export function folderRoutes(api: FastifyInstance, platform: Platform) {
  const { records, callers, events } = platform
  const folders = records.of(RECORDING_FOLDERS)
  const ownerOf = (request: FastifyRequest) => callers.need(request).user.id

  function needFolder(ownerId: string, id: string) {
    const folder = folders.find({ id, ownerId })
    if (!folder) throw notFound('This folder does not exist.')
    return folder
  }

  api.get('/recording/folders', (request) => ({
    success: true,
    folders: folders.list({ ownerId: ownerOf(request) }, { orderBy: 'name' }).map(showFolder),
  }))

  api.post('/recording/folders', (request) => {
    const ownerId = ownerOf(request)
    return { success: true, folder: showFolder(folders.create({ ...readFolder(request), ownerId })) }
  })

  api.put('/recording/folders/:id', (request: IdRequest) => {
    const { id } = needFolder(ownerOf(request), request.params.id)
    return { success: true, folder: showFolder(folders.update(id, readFolder(request))) }
  })

  api.delete('/recording/folders/:id', (request: IdRequest) => {
    const ownerId = ownerOf(request)
    const { id } = needFolder(ownerId, request.params.id)
    const recordings = records.of(RECORDINGS)
    // The recordings are kept and only lose their folder. Both steps share a transaction, so that
    // no recording can point to a folder that is gone.
    records.transaction(() => {
      for (const inside of recordings.list({ folderId: id })) recordings.update(inside.id, { folderId: null })
      folders.remove(id)
    })
    events.announce('record.deleted', ownerId, { kind: RECORDING_FOLDERS.name, id })
    return { success: true }
  })

  api.put('/recording/:id/folder', (request: IdRequest) => {
    const { recording, caller } = needRecording(platform, request, 'change')
    const named = bodyOf(request).text('folderId')
    // Without a folderId the recording leaves its folder. A named folder must belong to the
    // caller.
    const folderId = named ? needFolder(caller.user.id, named).id : null
    const moved = changeRecording(platform, recording.id, { folderId })
    return { success: true, recording: showRecording(platform, moved, caller) }
  })
}
