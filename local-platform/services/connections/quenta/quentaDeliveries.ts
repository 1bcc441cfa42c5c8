/*
 * Turns platform events into deliveries to a workspace's linked service and keeps the state of
 * each. An event with a rule becomes a stored record, which is then sent at once. Every attempt,
 * whether first, timed or started by hand, goes through the same function, which reads the current
 * link and writes the outcome back to the record. Silence plans another attempt through the
 * platform's due work.
 */
import type { QuentaDelivery, QuentaSyncCategory } from '@protocol/connections'
import { textOf } from '@protocol/fields'
import { dueKind } from '../../../ground/dueWork'
import type { EventName, PlatformEvent } from '../../../ground/events'
import { recordKind, type Stored } from '../../../ground/storage/records'
import type { Platform } from '../../../platform'
import { LEADS } from '../../../workspace/leads/leads'
import { RECORDINGS } from '../../../workspace/recordings/recordingRecords'
import { RETRY_WAITS_MS } from '../../webhooks/deliverWebhook'
import { handOver } from '../standIns'
import { checkQuentaLink, findQuentaLink, TOKEN_REJECTED, UNREACHABLE } from './quentaLinks'

interface Delivery extends Omit<QuentaDelivery, 'id' | 'createdAt' | 'canRetry'> {
  /** The id of the record that is sent. */
  subjectId: string
  /**
   * Also the index of the next wait in `RETRY_WAITS_MS`. It grows only when the service is silent
   * and is never reset here, so a delivery that has used up its waits gets a single attempt per
   * manual retry.
   */
  failedAttempts: number
}

export const QUENTA_DELIVERIES = recordKind<Delivery>('quenta-delivery')

interface SyncRule {
  eventType: string
  category: QuentaSyncCategory
  /** How Quenta describes its handling of the event. */
  steps: readonly string[]
  describe: (platform: Platform, data: PlatformEvent['data']) => { subjectId: string; title?: string }
}

const scheduled = (eventType: string): SyncRule => ({
  eventType,
  category: 'scheduledMeetings',
  steps: ['reminder'],
  describe: (_, { id, title }) => ({ subjectId: textOf(id), title: textOf(title) }),
})

/**
 * The keys are platform events, while `eventType` is the name stored with the delivery. They can
 * differ: `lead.captured` is stored as `lead.submitted`.
 */
const SYNC_RULES: Partial<Record<EventName, SyncRule>> = {
  'recording.completed': {
    eventType: 'recording.completed',
    category: 'recordings',
    steps: ['document', 'chat'],
    describe: ({ records }, { recordingId }) => {
      const { id, name } = records.of(RECORDINGS).need(textOf(recordingId))
      return { subjectId: id, title: name }
    },
  },
  'lead.captured': {
    eventType: 'lead.submitted',
    category: 'leads',
    steps: ['task'],
    describe: ({ records }, { leadId }) => {
      const { id, participantName } = records.of(LEADS).need(textOf(leadId))
      return { subjectId: id, title: participantName }
    },
  },
  'registration.created': {
    eventType: 'registration.created',
    category: 'registrations',
    steps: ['memory'],
    describe: (_, { id, email }) => ({ subjectId: textOf(id), title: textOf(email) }),
  },
  'meeting.scheduled': scheduled('meeting.scheduled'),
  'webinar.scheduled': scheduled('webinar.scheduled'),
}

/**
 * The payload doubles as the search for the delivery when the time comes, so both fields must
 * equal what the record holds.
 */
const RETRY = dueKind<{ id: string; nextAttemptAt: string }>('quenta-retry')

/** One attempt. A refused token holds the delivery until a new one works; after silence it is tried again for a day. */
export function sendDelivery(platform: Platform, delivery: Stored<Delivery>): Stored<Delivery> {
  const { records, clock } = platform
  const { id, subjectId, title = '', steps, failedAttempts } = delivery
  const ownerId = delivery.ownerId ?? ''
  // Clears the detail and the planned time of the previous attempt unless the new outcome sets
  // them. A timed retry planned earlier then no longer matches the record.
  const settle = (changes: Partial<Delivery>) =>
    records.of(QUENTA_DELIVERIES).update(id, { detail: undefined, nextAttemptAt: undefined, ...changes })
  const link = findQuentaLink(platform, ownerId)
  if (!link) return settle({ state: 'skipped' })
  // Asks again at every attempt and updates the link's health on the way.
  const answer = checkQuentaLink(platform, link)
  if (answer === 'refused') return settle({ state: 'held', detail: TOKEN_REJECTED })
  if (answer === 'accepted') {
    // The subject joins step and record, such as "document r1" and "chat r1" for recording r1.
    // Sending it again replaces these items instead of adding more.
    for (const { kind } of steps)
      handOver(platform, ownerId, { service: 'quenta', subject: `${kind} ${subjectId}`, title, detail: kind })
    return settle({ state: 'delivered', steps: steps.map(({ kind }) => ({ kind, ok: true })) })
  }
  // With three waits, the first three silent attempts each plan another, and the fourth finds no
  // wait and ends as failed.
  const waitMs = RETRY_WAITS_MS[failedAttempts]
  if (waitMs === undefined) return settle({ state: 'failed', detail: UNREACHABLE })
  const nextAttemptAt = clock.isoIn(waitMs)
  platform.due.add(RETRY, { id, nextAttemptAt }, { afterMs: waitMs })
  return settle({
    state: 'retrying',
    detail: UNREACHABLE,
    nextAttemptAt,
    failedAttempts: failedAttempts + 1,
  })
}

/**
 * Sends an event to the workspace's Quenta. Null if Quenta isn't linked or the category is switched
 * off.
 */
export function syncEvent(platform: Platform, { name, ownerId, data }: Omit<PlatformEvent, 'at'>) {
  const rule = SYNC_RULES[name]
  const link = rule && findQuentaLink(platform, ownerId)
  // Only an explicit `false` switches a category off. A new link starts with empty settings, so it
  // sends everything.
  if (!rule || !link || link.syncSettings[rule.category] === false) return null
  const delivery = platform.records.of(QUENTA_DELIVERIES).create({
    ...rule.describe(platform, data),
    ownerId,
    eventType: rule.eventType,
    state: 'queued',
    steps: rule.steps.map((kind) => ({ kind, ok: false })),
    failedAttempts: 0,
  })
  return sendDelivery(platform, delivery)
}

/** Sends events when they happen, and repeats failed deliveries. */
export function followEventsForQuenta(platform: Platform) {
  // The subscription follows the keys of the rules, so a new rule needs no change here.
  platform.events.on(Object.keys(SYNC_RULES) as EventName[], (event) => syncEvent(platform, event))
  platform.due.handle(RETRY, (retry) => {
    // Somebody may have pressed "Retry" meanwhile.
    const waiting = platform.records.of(QUENTA_DELIVERIES).find(retry)
    if (waiting) sendDelivery(platform, waiting)
  })
}

export function showDelivery(delivery: Stored<Delivery>): QuentaDelivery {
  const { id, eventType, title, createdAt, state, steps, detail, nextAttemptAt } = delivery
  const canRetry = state === 'failed' || state === 'retrying'
  return { id, eventType, title, createdAt, state, steps, detail, nextAttemptAt, canRetry }
}
