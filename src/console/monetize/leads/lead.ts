import {
  type AnyRecord,
  firstField,
  firstText,
  listOf,
  numberOf,
  numberOrNull,
  recordOf,
  textOf,
} from '@protocol/fields'
import { plainLetters } from '@protocol/plainLetters'
import { toSnakeCase } from '@protocol/recordKeys'
import { readLeadContact } from '@/elements/records/lead-form/readLeadContact'
import { toCsv } from '@/lib/csv/toCsv'
import { text } from '@/lib/language/text'
import { toLocalTimeText } from '@/lib/time/clockTexts'

const HOT_SCORE = 80
const WARM_SCORE = 50

const SEARCHED_FIELDS = [
  'participantName',
  'leadCaptureName',
  'leadCaptureId',
  'meetingId',
  'roomId',
  'sessionId',
]

/** A lead of the API as the screen needs it. */
export function readLead(record: AnyRecord) {
  const field = (name: string) => firstField(record, name, toSnakeCase(name))
  const read = (name: string) => textOf(field(name))
  const answers = recordOf(field('formData'))
  const contact = readLeadContact(answers)
  const tags = listOf(record.tags).map(textOf).filter(Boolean)
  const score = numberOf(field('aiQualificationScore')) || numberOf(field('engagementScore'))
  const location = recordOf(record.location)
  const tookPart = score > 0 || numberOrNull(field('timeInSession')) !== null || read('sessionId') !== ''
  const isWebinarLead = record.source === 'webinar_registration'
  return {
    id: firstText(record, 'id', '_id'),
    createdMs: Date.parse(read('createdAt') || read('createdDate')) || 0,
    source: isWebinarLead ? 'webinar_registration' : 'lead_capture',
    answers,
    contact,
    /** Null if the form asked for no consent. */
    consent:
      read('consentText') || field('consentGiven') === true
        ? { text: read('consentText'), isGiven: field('consentGiven') === true }
        : null,
    tags,
    score,
    engagement: tookPart
      ? {
          seconds: numberOf(field('timeInSession')),
          reactions: numberOrNull(field('reactionsCount')),
          questions: numberOf(field('questionsAsked')),
        }
      : null,
    webinar: isWebinarLead
      ? {
          id: read('webinarId'),
          title: read('webinarTitle'),
          isMeeting: field('isOfMeeting') === true,
          isReplay: field('replaySignup') === true,
        }
      : null,
    formName: read('leadCaptureName'),
    /** By its id. Its link may belong to another room by now. */
    room: read('roomId') || read('meetingId'),
    place: location.city ? [location.city, location.country].map(textOf).filter(Boolean).join(', ') : '',
    crm: field('crmSynced') ? { syncedAt: read('crmSyncedAt') } : null,
    webhook: read('webhookUrl') ? { isAccepted: field('webhookSent') === true } : null,
    ghl: {
      status: read('ghlDeliveryStatus'),
      isAwaited: read('ghlDeliveryStatus') === 'pending' && field('ghlAwaitingConfirmation') === true,
      allowsRetry: field('canRetryGhlDelivery') === true,
      unavailableReason: read('ghlDeliveryUnavailableReason'),
    },
    searchText: plainLetters([...Object.values(contact), ...SEARCHED_FIELDS.map(read), ...tags].join(' ')),
  }
}

export type Lead = ReturnType<typeof readLead>

/** How promising a lead is, by its score alone. */
export function scoreBandOf({ score }: Lead): 'hot' | 'warm' | 'cold' {
  if (score >= HOT_SCORE) return 'hot'
  return score >= WARM_SCORE ? 'warm' : 'cold'
}

const SORT_KEYS = {
  created_date: (lead: Lead) => lead.createdMs,
  score: (lead: Lead) => lead.score,
  time: (lead: Lead) => lead.engagement?.seconds ?? 0,
}

export const ALL_LEADS = {
  search: '',
  source: 'all',
  webinar: 'all',
  score: 'all',
  tag: 'all',
  sortBy: 'created_date' as keyof typeof SORT_KEYS,
  isAscending: false,
}

/** Which leads are shown, and in which order. */
export type LeadView = typeof ALL_LEADS

/** The leads of a view. Somebody who never took part in a session has no score, and so is not "cold". */
export function showLeads(leads: readonly Lead[], view: LeadView): Lead[] {
  const keyOf = SORT_KEYS[view.sortBy]
  const fits = (wanted: string, ...own: unknown[]) => wanted === 'all' || own.includes(wanted)
  return leads
    .filter(
      (lead) =>
        lead.searchText.includes(plainLetters(view.search)) &&
        fits(view.score, lead.engagement && scoreBandOf(lead)) &&
        fits(view.tag, ...lead.tags) &&
        fits(view.source, lead.source) &&
        fits(view.webinar, lead.webinar?.id),
    )
    .toSorted((one, other) => (keyOf(one) - keyOf(other)) * (view.isAscending ? 1 : -1))
}

const NOT_CONFIGURED = text('Not configured')
const NOT_DELIVERED = text('Not delivered — your lead is saved in Studio')

const GHL_STATES = new Map([
  ['sent', text('Accepted by GoHighLevel')],
  ['pending', text('Delivery not confirmed — you can retry')],
  ['failed', NOT_DELIVERED],
  ['skipped', text('Needs an email address')],
  ['not_configured', NOT_CONFIGURED],
])

/** Where a lead has gone, in sentences to be translated, and whether it can be sent again. */
export function describeDelivery({ webhook, ghl }: Lead) {
  const isOutstanding = ['failed', 'pending', 'not_configured'].includes(ghl.status)
  const webhookOutcome = webhook?.isAccepted ? text('Accepted by the receiver') : NOT_DELIVERED
  const ghlOutcome = GHL_STATES.get(ghl.status) ?? text('Captured before delivery receipts were available')
  return {
    webhook: webhook ? webhookOutcome : NOT_CONFIGURED,
    ghl: ghl.isAwaited ? text('Waiting for confirmation') : ghlOutcome,
    reason: isOutstanding ? ghl.unavailableReason : '',
    canRetry: isOutstanding && ghl.allowsRetry && !ghl.isAwaited,
  }
}

/** A question of a form, by the name under which its answers are stored. */
export const labelOf = (key: string): string =>
  key.replaceAll('_', ' ').replace(/(^|\s)\S/g, (letter) => letter.toUpperCase())

export function answerText(answer: unknown): string {
  if (Array.isArray(answer)) return answer.map(answerText).join(', ')
  return typeof answer === 'string' ? answer : JSON.stringify(answer ?? '')
}

/** The questions that go beyond the contact, which has columns of its own. */
const furtherQuestions = ({ answers, contact }: Lead): string[] =>
  Object.keys(answers).filter((key) => !Object.values(contact).includes(answerText(answers[key])))

const CSV_HEADER =
  'Date,Name,Email,Phone,Company,Score,Tags,Time in Session,Reactions,Questions,Form,Session'.split(',')

/** The names of the form and the session that a lead came from. */
export type OriginOf = (lead: Lead) => { form: string; session: string }

/** Leads as the text of a spreadsheet file, with a column for each further question of their forms. */
export function leadsCsv(leads: readonly Lead[], originOf: OriginOf): string {
  // Whoever takes the list to a mailing has to know who agreed to it.
  const asksConsent = leads.some(({ consent }) => consent)
  const questions = [...new Set(leads.flatMap(furtherQuestions))]
  const rows = leads.map((lead) => {
    const { contact, consent, engagement, webinar } = lead
    const { form, session } = originOf(lead)
    return [
      toLocalTimeText(lead.createdMs).replace('T', ' '),
      contact.name,
      contact.email,
      contact.phone,
      contact.company,
      engagement && lead.score,
      lead.tags.join(';'),
      engagement?.seconds,
      engagement?.reactions,
      engagement?.questions,
      webinar ? webinar.title + (webinar.isReplay ? ' (replay sign-up)' : '') : form,
      engagement && session,
      ...(asksConsent ? [consent && (consent.isGiven ? 'Yes' : 'No')] : []),
      ...questions.map((key) => (key in lead.answers ? answerText(lead.answers[key]) : '')),
    ]
  })
  const header = [...CSV_HEADER, ...(asksConsent ? ['Consent'] : []), ...questions.map(labelOf)]
  return toCsv([header, ...rows])
}
