import type { FastifyInstance } from 'fastify'
import { cutText } from '@protocol/fields'
import { TICKET_LENGTHS } from '@protocol/support'
import type { Caller } from '../../accounts/users/callers'
import { bodyOf, type Fields, queryOf, type IdRequest } from '../../ground/http/fields'
import { inPieces, listInPieces } from '../../ground/inPieces'
import { Refusal } from '../../ground/refusal'
import { containing, type Match, noneOf, oneOf, within } from '../../ground/storage/conditions'
import type { Platform } from '../../platform'
import { CLIPS } from '../clips/clipRecords'
import { openTicket } from '../support/tickets'
import { changeRecording, removeRecording } from './changeRecording'
import { listParts, needRecording, recordingsInReach, recordingRoleOf } from './recordingAccess'
import { RECORDINGS, type StoredRecording } from './recordingRecords'
import { showRecording, showWithTracks } from './showRecording'
import { showMeetingNotes } from './words/meetingInsights'

const LONGEST_NAME = 200
const LARGEST_PAGE = 100
const SHOWN_AT_ONCE = 25
const RECENT_MS = 180_000
const LONGEST_REPORT = 2000

/** In a clinic, staff who look for a customer’s recording must not learn who was a patient. */
const SEARCHED_BY_ALL = ['name', 'roomName']
const SEARCHED_BY_TEAM = [...SEARCHED_BY_ALL, 'peopleNames']

function narrow(
  reach: Match<StoredRecording>,
  query: Fields,
  searched: readonly string[],
): Match<StoredRecording> {
  const folderId = query.text('folderId')
  const words = query.text('q').trim()
  const found = searched.map((field) => ({
    anyOf: reach.anyOf ?? [{}],
    [field]: containing(words),
  }))
  return { ...reach, ...(folderId && { folderId }), ...(words && { anyOf: found }) }
}

/**
 * Whether anything in the whole library is still being processed. Pages use this to decide whether
 * to ask again.
 */
function readStats({ records, clock }: Platform, reach: Match<StoredRecording>) {
  const has = (match: Match<StoredRecording>) => records.of(RECORDINGS).count({ ...reach, ...match }) > 0
  const from = clock.isoIn(-RECENT_MS)
  return {
    hasRecentProcessing: has({ status: 'processing', stoppedAt: within({ from }) }),
    hasProcessing: has({ status: oneOf(['recording', 'processing']) }),
    hasOverlayFinishing: false,
    hasTranscriptRetrying: false,
  }
}

/** Whether clips are still being cut from a recording. They need its video. */
const isBeingCut = ({ records }: Platform, { id: recordingId }: StoredRecording) =>
  records.of(CLIPS).count({ recordingId, status: oneOf(['pending', 'processing']) }) > 0

/** The page of somebody's library that a query asks for, newest first. */
export async function pageOfRecordings(
  platform: Platform,
  caller: Caller,
  query: Fields,
  searched = SEARCHED_BY_ALL,
) {
  const recordings = platform.records.of(RECORDINGS)
  const reach = recordingsInReach(platform, caller)
  const asked = query.number('limit')
  // The library's pages show videos; the meeting notes read the whole list.
  const match = {
    ...narrow(reach, query, searched),
    ...(asked !== null && { recordingType: noneOf(['transcript_only']) }),
  }
  const total = recordings.count(match)
  const limit = Math.max(1, asked === null ? total : Math.min(LARGEST_PAGE, Math.floor(asked)))
  const totalPages = Math.max(1, Math.ceil(total / limit))
  const page = Math.min(totalPages, Math.max(1, Math.floor(query.number('page') ?? 1)))
  return {
    recordings: await listInPieces(recordings, match, {
      orderBy: 'startedAt',
      descending: true,
      limit,
      skip: (page - 1) * limit,
    }),
    pagination: { page, limit, total, totalPages },
    stats: query.text('includeStats') === '1' ? readStats(platform, reach) : null,
  }
}

/** The list of recordings, and what is done with one of them. */
export function libraryRoutes(api: FastifyInstance, platform: Platform) {
  const { callers } = platform

  api.get('/recording/user/list', async (request) => {
    const caller = callers.need(request)
    const query = queryOf(request)
    const { recordings, ...page } = await pageOfRecordings(platform, caller, query, SEARCHED_BY_TEAM)
    const hasNotes = query.text('includeNotes') === '1'
    const show = (one: StoredRecording) => ({
      ...showRecording(platform, one, caller),
      ...(hasNotes && showMeetingNotes(platform, one)),
    })
    // The whole list may be all that a clinic has recorded in years.
    const shown = await inPieces(recordings, SHOWN_AT_ONCE, (some) => some.map(show))
    return { success: true, recordings: shown, ...page }
  })

  api.get('/recording/:id', (request: IdRequest) => {
    const { recording, caller } = needRecording(platform, request)
    const parts = listParts(platform, recording).filter((part) => recordingRoleOf(platform, caller, part))
    const show = (part: StoredRecording) => showWithTracks(platform, part, caller)
    return { success: true, recording: show(recording), allParts: parts.map(show) }
  })

  api.put('/recording/:id', (request: IdRequest) => {
    const { recording, caller } = needRecording(platform, request, 'change')
    const name = cutText(bodyOf(request).needText('name', "Recording name can't be empty."), LONGEST_NAME)
    return {
      success: true,
      recording: showRecording(platform, changeRecording(platform, recording.id, { name }), caller),
    }
  })

  api.delete('/recording/:id', (request: IdRequest) => {
    const { recording } = needRecording(platform, request, 'change')
    if (recording.status === 'recording') throw new Refusal(409, 'Stop the recording before you delete it.')
    if (isBeingCut(platform, recording))
      throw new Refusal(409, 'Clips are still being cut from this recording. Delete it when they are ready.')
    removeRecording(platform, recording)
    return { success: true, pending: false }
  })

  // Every file is measured when it is stored, so a page's own measure adds nothing here.
  api.patch('/recording/:id/media-duration', (request: IdRequest) => ({
    success: true,
    duration: needRecording(platform, request, 'change').recording.file?.duration ?? 0,
  }))

  // The recorder saves everything that it can by itself, so this only returns the current state.
  api.post('/recording/:id/recover', (request: IdRequest) => {
    const { recording, caller } = needRecording(platform, request, 'change')
    const status = { recording: 'queued', processing: 'rendering', completed: 'ready', failed: 'failed' }[
      recording.status
    ]
    return { success: true, status, recovered: false, recording: showRecording(platform, recording, caller) }
  })

  api.post('/recording/:id/report-issue', (request: IdRequest) => {
    const { recording, caller } = needRecording(platform, request)
    const body = bodyOf(request)
    openTicket(platform, caller.user, {
      category: 'technical',
      subject: cutText(`Recording issue: ${recording.name}`, TICKET_LENGTHS.subject.max),
      description: `${cutText(body.text('description'), LONGEST_REPORT)}\n\nRecording ${recording.id}`,
      surface: 'recording',
      attachments: body.all.attachments,
    })
    return { success: true, autoRecovered: false }
  })
}
