import { type AnyRecord, idText, listOf, recordOf, textOf } from '@protocol/fields'
import type { OxaCard, OxaLine } from '@protocol/oxa/records'
import { isAlsoCalled, matchOxaName } from '@protocol/oxa/spokenNames'
import type { OxaActionResult, OxaPerson } from '@protocol/oxa/tools'
import { text } from '@/lib/language/text'
import { HOST_CONTROL_LABELS } from '@/realtime/room/records/session/hostControlLabels'
import { ACTION_RULES, type ActionRule, type Said } from './actionWords'

/** What a request may refer to. */
export interface Surroundings {
  asker: OxaPerson
  people: readonly OxaPerson[]
  /** Attendees in the Viewer. Only hosts may refer to them. */
  watching: readonly OxaPerson[]
  /** Those that everybody can read, oldest first. */
  messages: readonly { id: string; user: string; words: string; isPinned: boolean }[]
}

/** An action of the host's page with its arguments. */
export interface ActionWish {
  rule: ActionRule
  args: AnyRecord
}

/** `problem`: what she says instead, because she cannot tell who or what is meant. */
type Understanding = { wish: ActionWish; problem?: never } | { wish?: never; problem: OxaLine }

/** Actions that also reach those who only watch. */
const AGAINST_WATCHERS = ['remove_participant', 'ban_participant', 'shadow_ban']

const nobodyCalled = (name: string): OxaLine => ({
  text: text("There's nobody called {name} here."),
  vars: { name },
})

/**
 * Actions that give rights. Guests choose their own names, and one who takes a colleague's name
 * must not get that colleague's rights.
 */
const GIVING_RIGHTS = ['make_cohost', 'transfer_host', 'set_role', 'bring_on_stage', 'move_to_breakout']

const severalCalled = (name: string): OxaLine => ({
  text: text('More than one person here may be called {name}. Please choose under “Attendees”.'),
  vars: { name },
})

function withMessage(
  wish: ActionWish,
  author: string | undefined,
  { messages }: Surroundings,
): Understanding {
  const candidates = messages.filter(({ isPinned }) => isPinned || wish.rule.action !== 'unpin_message')
  const authors = [...new Set(candidates.map(({ user }) => user))]
  const { item: user, error } = author ? matchOxaName(authors, author, (name) => name) : {}
  const message = candidates.findLast((one) => !author || one.user === user)
  if (!message) return { problem: error ?? text("I can't find that message in the chat.") }
  return { wish: { ...wish, args: { message } } }
}

/** Null if the rule is about a person, and nobody in the room has that name. */
function resolve(rule: ActionRule, said: Said, around: Surroundings): Understanding | null {
  const { who, author, ...groups } = said
  const args = rule.args?.(groups) ?? groups
  if (rule.needsMessage) return withMessage({ rule, args }, author, around)
  if (who === undefined) return { wish: { rule, args } }
  const isAsker = /^(me|my|myself)$/i.test(who)
  const watching = AGAINST_WATCHERS.includes(rule.action) ? around.watching : []
  const { item: participant, error } = isAsker
    ? { item: around.asker }
    : matchOxaName([...around.people, ...watching], who)
  const hasNamesake = ({ participantId, name }: OxaPerson) =>
    around.people.some((one) => one.participantId !== participantId && isAlsoCalled(one.name, name))
  if (participant && GIVING_RIGHTS.includes(rule.action) && hasNamesake(participant))
    return { problem: severalCalled(participant.name) }
  if (participant) return { wish: { rule, args: { ...args, participant } } }
  if (!error) return null
  // The question would name attendees, and everybody in the room may read it.
  return { problem: watching.length > 0 ? severalCalled(who) : error }
}

/** The action that a request asks for; null when it asks for none. */
export function understandAction(request: string, around: Surroundings): Understanding | null {
  let stranger: string | undefined
  for (const rule of ACTION_RULES) {
    const match = rule.pattern.exec(request)
    if (!match) continue
    const understood = resolve(rule, { ...match.groups }, around)
    if (understood) return understood
    stranger ??= match.groups?.who
  }
  return stranger ? { problem: nobodyCalled(stranger) } : null
}

function linesOf({ controls, rooms, minutes }: AnyRecord): OxaLine[] {
  const lines: OxaLine[] = Object.entries(recordOf(controls)).map(([control, isOn]) => ({
    text: isOn ? text('Turn on: {action}') : text('Turn off: {action}'),
    vars: { action: HOST_CONTROL_LABELS[control] ?? control },
  }))
  if (rooms) lines.push({ text: text('Rooms: {count}'), vars: { count: Number(rooms) } })
  if (minutes)
    lines.push({ text: text('Minutes until they close: {count}'), vars: { count: Number(minutes) } })
  return lines
}

/** What people wrote goes into `detail`, which is never translated. */
function detailOf({ message, question, options }: AnyRecord, seen: readonly string[]): string {
  const { user, words } = recordOf(message)
  const quoted = user ? `${textOf(user)}: ${textOf(words)}` : textOf(message) || textOf(question)
  const entries = [...listOf(options).map(textOf), ...seen].map((entry) => `• ${entry}`)
  return [quoted, ...entries].filter(Boolean).join('\n')
}

/** The card that asks for a go-ahead: everything that the action will do, and to whom. */
export function describeWish(
  { rule, args }: ActionWish,
  { pin, seen = [] }: NonNullable<OxaActionResult['data']> = {},
): Pick<OxaCard, 'titleVars' | 'lines' | 'detail' | 'messageId'> & { title: string } {
  const values = { ...args, name: recordOf(args.participant).name, ...pin }
  const named = Object.entries(values).filter(([name]) => rule.question.includes(`{${name}}`))
  const isWholeStage = rule.action === 'hide_element' && seen.length > 0
  return {
    title: isWholeStage ? text('Take these off stage?') : rule.question,
    titleVars: Object.fromEntries(named.map(([name, value]) => [name, textOf(value)])),
    lines: linesOf(args),
    detail: detailOf(args, seen),
    messageId: idText(recordOf(args.message).id) || undefined,
  }
}
