import { cutText } from '@protocol/fields'
import type { OxaAbout, OxaChatMessage } from '@protocol/oxa/records'
import { text } from '@/lib/language/text'
import type { Caller } from '../../accounts/users/callers'
import { Refusal } from '../../ground/refusal'
import type { Stored } from '../../ground/storage/records'
import type { Platform } from '../../platform'
import { translateWords } from '../../services/translation/translateWords'
import { ACTION_SKILLS, carryOut } from './actionSkills'
import { type Answer, type Conversation, CONVERSATIONS, type OxaQuestion } from './conversations'
import { LOOK_UP_SKILLS } from './lookUpSkills'
import { findMeetingFacts } from './meetingFacts'
import { MEETING_SKILLS } from './meetingSkills'
import { writerFor } from './writer'

const MAX_MESSAGES = 200
const LONGEST_TITLE = 80
const GO_AHEAD_MS = 10 * 60_000
/** One of these words alone, or with politeness behind it. */
const answerLike = (words: string, politeness: string) =>
  new RegExp(
    `^(?:${words})(?:[\\s,.!]+(?:oxa|thanks|thank you|gracias|obrigad[oa]|${politeness}))*[.!]*$`,
    'i',
  )
// In all languages in which the assistant asks for a confirmation.
const YES = answerLike(
  'yes|yeah|yep|ok|okay|sure|go ahead|do it|s[ií]|claro|vale|hazlo|sim|pode fazer',
  'please|go ahead|do it|por favor|hazlo|pode fazer',
)
const NO = answerLike("no|nope|cancel|never ?mind|don't|cancelar?|n[aã]o", 'cancelar?')
const SKILLS = [...ACTION_SKILLS, ...LOOK_UP_SKILLS, ...MEETING_SKILLS]
const NOT_UNDERSTOOD = text(
  "I didn't understand that. Here I can list your meetings, recordings and leads, create a room, schedule a meeting, and answer from a meeting's notes.",
)

const ONLY_IN_ENGLISH = text(
  "I didn't understand that. Besides the suggestions of a new chat, I only understand English here. In English you can ask for your meetings, recordings and leads, a new room, a meeting, and what a meeting's notes say.",
)

/**
 * No language model runs here: the first skill whose words fit answers. The prompts that pages
 * offer are understood in each language.
 */
function answerQuestion(question: OxaQuestion): Answer {
  const english = translateWords(question.text, 'auto', 'en')
  const asked = english.includes('[en]') ? question : { ...question, text: english }
  for (const { words, answer } of SKILLS) {
    const found = words.exec(asked.text)
    if (found) return answer(asked, found.groups ?? {})
  }
  return { text: question.writer.isEnglish ? NOT_UNDERSTOOD : ONLY_IN_ENGLISH }
}

const replyOf = ({ clock }: Platform, { text: words, steps = [] }: Answer): OxaChatMessage => ({
  role: 'oxa',
  text: words,
  at: clock.isoNow(),
  steps: steps.map((step) => ({ ...step, done: true })),
})

/** One of the caller's own conversations. */
export function needConversation({ records }: Platform, { user }: Caller, id: string): Stored<Conversation> {
  const conversation = records.of(CONVERSATIONS).find({ id, ownerId: user.id })
  if (!conversation) throw new Refusal(404, "I can't find that chat.", { code: 'not_found' })
  return conversation
}

/**
 * Carries out or drops the action that a conversation waits for, once. If it is refused, the answer
 * says so.
 */
function resolvePending(
  platform: Platform,
  caller: Caller,
  { id, pending }: Stored<Conversation>,
  isConfirmed: boolean,
): { ok: boolean; answer: Answer } {
  platform.records.of(CONVERSATIONS).update(id, { pending: null })
  if (!isConfirmed || !pending) return { ok: true, answer: { text: text('Okay, I left it.') } }
  try {
    return { ok: true, answer: carryOut(platform, caller, pending.deed, writerFor(platform, caller)) }
  } catch (error) {
    if (error instanceof Refusal) return { ok: false, answer: { text: error.message } }
    throw error
  }
}

const isWaiting = ({ clock }: Platform, { pending }: Conversation) =>
  !!pending && pending.expiresAt > clock.now()

interface Turn {
  message: string
  questionId?: string
  /**
   * The id of the page's previous question, if its answer was lost. The page then doesn't know its
   * conversation.
   */
  earlierQuestionId?: string
  zone: string
  /** If missing, a new conversation starts, about the `subject` if there is one. */
  conversationId?: string
  subject?: Omit<OxaAbout, 'name'> | null
}

/**
 * Answers a message once and stores both in their conversation. If an action waits for
 * confirmation, "yes" or "no" decides it, and anything else drops it.
 */
export function takeTurn(
  platform: Platform,
  caller: Caller,
  { message, questionId, earlierQuestionId, zone, conversationId, subject }: Turn,
) {
  const { records, clock } = platform
  const findByQuestion = (lastQuestionId?: string) =>
    lastQuestionId ? records.of(CONVERSATIONS).find({ ownerId: caller.user.id, lastQuestionId }) : null
  const answered = findByQuestion(questionId)
  const lastReply = answered?.messages.at(-1)
  if (answered && lastReply) return { conversation: answered, reply: lastReply }
  const known = conversationId
    ? needConversation(platform, caller, conversationId)
    : findByQuestion(earlierQuestionId)
  if (known && known.messages.length >= MAX_MESSAGES)
    throw new Refusal(409, text('This chat is full. Start a new one?'), { code: 'limit' })
  const about = known ? known.about : subject
  const meeting = about ? findMeetingFacts(platform, caller, about) : null
  if (about && !meeting) throw new Refusal(404, text("I can't find that meeting."), { code: 'not_found' })

  const isDecision = !!known && isWaiting(platform, known) && (YES.test(message) || NO.test(message))
  const answer = isDecision
    ? resolvePending(platform, caller, known, YES.test(message)).answer
    : answerQuestion({
        platform,
        caller,
        text: message,
        zone,
        meeting,
        writer: writerFor(platform, caller),
      })
  const reply = replyOf(platform, answer)
  const changes = {
    messages: [...(known?.messages ?? []), { role: 'user', text: message, at: reply.at } as const, reply],
    pending: answer.proposal
      ? { ...answer.proposal, id: records.nextId(), expiresAt: clock.now() + GO_AHEAD_MS }
      : null,
    lastMessageAt: clock.isoNow(),
    lastQuestionId: questionId,
  }
  const conversation = known
    ? records.of(CONVERSATIONS).update(known.id, changes)
    : records.of(CONVERSATIONS).create({
        ...changes,
        ownerId: caller.user.id,
        title: cutText(message, LONGEST_TITLE),
        about: meeting && { ...about, name: meeting.title },
      })
  return { conversation, reply }
}

/**
 * Carries out or drops the action that waits for a confirmation in a conversation, once, and before
 * it expires.
 */
export function decide(
  platform: Platform,
  caller: Caller,
  conversation: Stored<Conversation>,
  actionId: string,
  isConfirmed: boolean,
) {
  const { id, pending, messages, decided } = conversation
  // The page has lost the answer, and asks again.
  if (decided?.actionId === actionId) return { ok: decided.ok, reply: decided.reply }
  if (pending?.id !== actionId || !isWaiting(platform, conversation)) return { ok: false }
  const { ok, answer } = resolvePending(platform, caller, conversation, isConfirmed)
  const reply = replyOf(platform, answer)
  platform.records.of(CONVERSATIONS).update(id, {
    messages: [...messages, reply],
    lastMessageAt: platform.clock.isoNow(),
    decided: { actionId, ok, reply },
  })
  return { ok, reply }
}
