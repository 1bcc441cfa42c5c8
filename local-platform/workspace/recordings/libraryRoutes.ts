import { type AnyRecord, cutText, listOf, numberOf, recordOf, textOf } from '@protocol/fields'
import type { FastifyInstance } from 'fastify'
import { USERS } from '../../accounts/users/users'
import { bodyOf, type Fields, queryOf } from '../../ground/http/fields'
import { Refusal } from '../../ground/refusal'
import { containing, type Match, noneOf, oneOf, within } from '../../ground/storage/conditions'
import { recordKind } from '../../ground/storage/records'
import type { Platform } from '../../platform'
import { notify } from '../notifications/notificationsFamily'
import { changeRecording, removeRecording } from './changeRecording'
import {
  listParts,
  needRecording,
  type RecordingRequest,
  recordingsInReach,
  standingOf,
} from './recordingAccess'
import { RECORDINGS, type StoredRecording } from './recordingRecords'
import { showRecording, showWithTracks } from './showRecording'

const LONGEST_NAME = 200
const LARGEST_PAGE = 100
const RECENT_MS = 180_000
const MOST_ATTACHMENTS = 10

/** What people reported as wrong with a recording; staff look into it. */
const RECORDING_ISSUES = recordKind<AnyRecord>('recording-issue', ['recordingId'])

function narrow(reach: Match<StoredRecording>, query: Fields): Match<StoredRecording> {
  const folderId = query.text('folderId')
  const words = query.text('q').trim()
  const found = ['name', 'roomName'].map((field) => ({
    anyOf: reach.anyOf ?? [{}],
    [field]: containing(words),
  }))
  return { ...reach, ...(folderId && { folderId }), ...(words && { anyOf: found }) }
}

/** Whether anything is still to come in the whole library: pages poll by it. */
function readStats({ records, clock }: Platform, reach: Match<StoredRecording>) {
  const has = (match: Match<StoredRecording>) => records.of(RECORDINGS).count({ ...reach, ...match }) > 0
  const from = new Date(clock.now() - RECENT_MS).toISOString()
  return {
    hasRecentProcessing: has({ status: 'processing', stoppedAt: within({ from }) }),
    hasProcessing: has({ status: oneOf(['recording', 'processing']) }),
    hasOverlayFinishing: false,
    hasTranscriptRetrying: false,
  }
}

function readIssue(body: Fields) {
  const short = (value: unknown, longest = 200) => cutText(textOf(value), longest)
  return {
    issueType: short(body.all.issueType),
    description: short(body.all.description, 2000),
    attachments: listOf(body.all.attachments)
      .slice(0, MOST_ATTACHMENTS)
      .map(recordOf)
      .map(({ url, fileName, fileType, fileSize }) => ({
        url: short(url, 2000),
        fileName: short(fileName),
        fileType: short(fileType),
        fileSize: numberOf(fileSize),
      })),
  }
}

/** The list of recordings, and what is done with one of them. */
export function libraryRoutes(api: FastifyInstance, platform: Platform) {
  const { records, callers } = platform
  const recordings = records.of(RECORDINGS)

  api.get('/recording/user/list', (request) => {
    const caller = callers.need(request)
    const query = queryOf(request)
    const reach = recordingsInReach(platform, caller)
    const match = narrow(reach, query)
    const total = recordings.count(match)
    const asked = query.number('limit')
    const limit = Math.max(1, asked === null ? total : Math.min(LARGEST_PAGE, Math.floor(asked)))
    const totalPages = Math.max(1, Math.ceil(total / limit))
    const page = Math.min(totalPages, Math.max(1, Math.floor(query.number('page') ?? 1)))
    const listed = recordings.list(match, {
      orderBy: 'startedAt',
      descending: true,
      limit,
      skip: (page - 1) * limit,
    })
    return {
      success: true,
      recordings: listed.map((recording) => showRecording(platform, recording, caller)),
      pagination: { page, limit, total, totalPages },
      stats: query.text('includeStats') === '1' ? readStats(platform, reach) : null,
    }
  })

  api.get('/recording/:id', (request: RecordingRequest) => {
    const { recording, caller } = needRecording(platform, request)
    const parts = listParts(platform, recording).filter((part) => standingOf(platform, caller, part))
    const show = (part: StoredRecording) => showWithTracks(platform, part, caller)
    return { success: true, recording: show(recording), allParts: parts.map(show) }
  })

  api.put('/recording/:id', (request: RecordingRequest) => {
    const { recording, caller } = needRecording(platform, request, 'change')
    const name = cutText(bodyOf(request).needText('name', "Recording name can't be empty."), LONGEST_NAME)
    return {
      success: true,
      recording: showRecording(platform, changeRecording(platform, recording.id, { name }), caller),
    }
  })

  api.delete('/recording/:id', (request: RecordingRequest) => {
    const { recording } = needRecording(platform, request, 'change')
    if (recording.status === 'recording') throw new Refusal(409, 'Stop the recording before you delete it.')
    removeRecording(platform, recording)
    return { success: true, pending: false }
  })

  // Every file is measured when it is stored, so a page's own measure adds nothing here.
  api.patch('/recording/:id/media-duration', (request: RecordingRequest) => ({
    success: true,
    duration: needRecording(platform, request, 'change').recording.file?.duration ?? 0,
  }))

  // The recorder saves what it can by itself: asking only tells how far it has come.
  api.post('/recording/:id/recover', (request: RecordingRequest) => {
    const { recording, caller } = needRecording(platform, request, 'change')
    const status = { recording: 'queued', processing: 'rendering', completed: 'ready', failed: 'failed' }[
      recording.status
    ]
    return { success: true, status, recovered: false, recording: showRecording(platform, recording, caller) }
  })

  api.post('/recording/:id/report-issue', (request: RecordingRequest) => {
    const { recording, caller } = needRecording(platform, request)
    const { id: recordingId, ownerId, name } = recording
    const issues = records.of(RECORDING_ISSUES)
    const isFirst = issues.count({ recordingId }) === 0
    issues.create({ ...readIssue(bodyOf(request)), recordingId, ownerId, reportedBy: caller.user.id })
    for (const staff of isFirst ? records.of(USERS).list({ adminRole: noneOf([null]) }) : [])
      notify(platform, staff.id, {
        type: 'recording_issue',
        title: 'A recording issue was reported',
        message: name,
      })
    return { success: true, autoRecovered: false }
  })
}
