/*
 * Shows, hides and creates stage elements, and answers each request with a sentence. The looks
 * resolve spoken words to elements and return their ids as targets without touching the stage. The
 * actions take approved targets when there are any and otherwise match the words themselves,
 * through the same matcher that the looks use. Both ways of hiding share one removal helper, which
 * tells apart what came off and whether every answer was conclusive, and they word their replies
 * from that.
 */
import { cutText, listOf, textOf, trimmedTextOf } from '@protocol/fields'
import type { OxaActionResult } from '@protocol/oxa/tools'
import { readPoll } from '@/elements/records/poll'
import { text } from '@/lib/language/text'
import {
  approvedTargets,
  idOfRecord,
  messageOfError,
  oxaActionFailed as failed,
  oxaActionOk as ok,
  oxaActionOkLine as okLine,
  type OxaAnswer,
  type OxaHandlers,
  settleOxaOutcome as settle,
} from '../outcomes'
import type { OxaElement, StudioCapabilities } from '../StudioCapabilities'
import {
  isSameElement,
  kindFromSpokenWords,
  kindLabel,
  kindOf,
  listElements,
  matchOxaElement,
  meansEverything,
  onStageElements,
  pinElement,
  pinOxaElements,
  stageElementLabel,
} from './matchElement'

const LISTED_ELEMENTS = 12
/**
 * The length of this list also caps a poll: six colors, so six options at most.
 */
const POLL_OPTION_COLORS = ['#6a1fbf', '#00c853', '#06b6d4', '#f59e0b', '#ec4899', '#3b82f6']
const LONGEST = { question: 200, option: 80, questionInName: 48 }

const STAGE_IS_EMPTY = text('Nothing is on stage right now.')
const NOT_CONFIRMED = text("I couldn't confirm anything came off stage. Check the stage.")
const SOME_UNCONFIRMED = text(
  "{count} of {total} you approved came off stage. I couldn't confirm the rest, so check the stage.",
)

/**
 * Entries without a type are left out, because an element's kind is worked out from its type.
 */
const libraryOf = ({ elements }: StudioCapabilities) => elements.filter(({ type }) => type)

function show(studio: StudioCapabilities, element: OxaElement): OxaAnswer {
  const label = stageElementLabel(element)
  const kind = kindOf(element)
  // There is one active element per kind, so a single slot has to be compared. An element without
  // an id never counts as the same one and goes on to be activated.
  if (isSameElement(studio.activeElements[kind], element)) return ok(`"${label}" is already on stage.`)
  const shown =
    kind === 'prompter'
      ? `Opened "${label}". Only the host and co-hosts can see the teleprompter.`
      : `Put "${label}" on stage.`
  return settle(studio.activateElement(element), shown)
}

/**
 * Removes all the elements at once. `removed` holds those that came off through this call, while
 * `isConfirmed` also accepts 'already_off'. A rejected call becomes 'failed', so one failure can't
 * discard the other answers. The answers 'removed' and 'already_off' give one removed element and
 * a true `isConfirmed`; an empty list gives none and true as well.
 */
async function takeOff(studio: StudioCapabilities, elements: readonly OxaElement[]) {
  const answers = await Promise.all(
    elements.map((one) => studio.deactivateElement(one).catch(() => 'failed')),
  )
  return {
    removed: elements.filter((_, index) => answers[index] === 'removed'),
    isConfirmed: answers.every((answer) => answer === 'removed' || answer === 'already_off'),
  }
}

/**
 * `total` counts the approved targets, not the elements still found, so those that left the stage
 * earlier stay in the sum. With 3 approved, 2 found and both removed, the reply says that 2 of 3
 * came off and the others weren't on stage anymore.
 */
async function hideApproved(
  studio: StudioCapabilities,
  approved: readonly OxaElement[],
  total: number,
): Promise<OxaActionResult> {
  const { removed, isConfirmed } = await takeOff(studio, approved)
  const [first] = removed
  const count = removed.length
  // Nothing came off in this call. A true `isConfirmed` means that the approved elements had
  // already left; otherwise at least one removal gave no clear answer.
  if (!first)
    return failed(isConfirmed ? text('Nothing you approved is still on stage, so I left it.') : NOT_CONFIRMED)
  if (total === 1) return okLine(text('Took “{element}” off stage.'), { element: stageElementLabel(first) })
  if (count === total) return okLine(text('Took {count} elements off stage.'), { count })
  const line = isConfirmed
    ? text("{count} of {total} you approved came off stage. The others weren't on stage anymore.")
    : SOME_UNCONFIRMED
  return okLine(line, { count, total }, { partial: true })
}

/**
 * Elements named by words count as done when they were already off, so only `isConfirmed` decides
 * on full success. Callers pass at least one element. With three meant, two removed and one
 * failed, the reply is partial: 2 of 3.
 */
async function hideNamed(studio: StudioCapabilities, meant: readonly OxaElement[]): Promise<OxaActionResult> {
  const { removed, isConfirmed } = await takeOff(studio, meant)
  const total = meant.length
  if (isConfirmed)
    return ok(
      total === 1
        ? `Took "${meant.map(stageElementLabel).join('')}" off stage.`
        : `Took all ${total} elements off stage.`,
    )
  return removed.length > 0
    ? okLine(SOME_UNCONFIRMED, { count: removed.length, total }, { partial: true })
    : failed(NOT_CONFIRMED)
}

/** Putting elements on stage and taking them off. */
export const ELEMENT_ACTIONS: OxaHandlers = {
  show_element({ studio }, args) {
    const library = libraryOf(studio)
    if (library.length === 0)
      return failed(text("This room doesn't have any elements yet. They're added in the Elements panel."))
    const targets = approvedTargets(args)
    // Approved ids outrank the words. If none of them is in the library, the handler stops here,
    // since matching the words again could show an element that nobody approved.
    if (targets) {
      const approved = library.find((element) => targets.includes(idOfRecord(element)))
      if (approved) return show(studio, approved)
      return failed(text("That element isn't in this room anymore, so I left it."))
    }
    const spoken = textOf(args.element)
    const { item, error } = matchOxaElement(library, spoken)
    if (item) return show(studio, item)
    const kind = kindFromSpokenWords(spoken)
    const missing = kind ? `There's no ${kindLabel(kind)} in this room.` : `I can't find "${spoken}".`
    // The matcher's own error, such as a question about which of two timers is meant, goes before
    // the general sentence with its shortened list.
    return failed(error ?? `${missing} Elements here: ${listElements(library.slice(0, LISTED_ELEMENTS))}.`)
  },

  hide_element(context, args) {
    const { studio } = context
    const onStage = onStageElements(context)
    const targets = approvedTargets(args)
    // This comes before the check for an empty stage, so an approved element that has gone gets an
    // answer about the approval and not the general one.
    if (targets) {
      const approved = onStage.filter((element) => targets.includes(idOfRecord(element)))
      return hideApproved(studio, approved, targets.length)
    }
    if (onStage.length === 0) return ok(STAGE_IS_EMPTY)
    const spoken = textOf(args.element)
    if (meansEverything(spoken)) return hideNamed(studio, onStage)
    const { item, error } = matchOxaElement(onStage, spoken)
    if (item) return hideNamed(studio, [item])
    const kind = kindFromSpokenWords(spoken)
    const missing = kind ? `There's no ${kindLabel(kind)} on stage.` : `"${spoken}" isn't on stage.`
    return failed(error ?? `${missing} On stage now: ${listElements(onStage)}.`)
  },

  async quick_poll({ studio }, args) {
    const question = cutText(trimmedTextOf(args.question), LONGEST.question)
    const spoken = listOf(args.options).map((option) => cutText(String(option).trim(), LONGEST.option))
    // Blanks and duplicates go before the limit is applied, so they use up no places: 'A', '',
    // 'A', 'B' leaves two options. Options were cut to length earlier, so two that are equal once
    // cut count as one.
    const texts = [...new Set(spoken.filter(Boolean))].slice(0, POLL_OPTION_COLORS.length)
    if (!question) return failed(text('What should the poll ask?'))
    if (texts.length < 2) return failed(text('A poll needs at least two options.'))
    const options = texts.map((option, index) => ({ text: option, color: POLL_OPTION_COLORS[index] }))
    // An empty text becomes undefined, so that readPoll gets no accent color rather than an empty
    // one.
    const accentColor = textOf(studio.brandKit?.primaryColor) || undefined
    // The name from readPoll is set aside, because the element gets its own, made from a shorter
    // cut of the question.
    const { name: _, ...data } = readPoll({ question, options }, { accentColor })
    const name = `Poll: ${cutText(question, LONGEST.questionInName)}`
    try {
      await studio.createElement({ type: 'poll', name, data })
    } catch (error) {
      const reason = messageOfError(error)
      return failed(reason ? `I couldn't create the poll: ${reason}` : text("I couldn't create the poll."))
    }
    return ok(
      `Put a poll on stage: "${question}" (${texts.join(' / ')}). It's saved in the room's elements too.`,
    )
  },
}

export const ELEMENT_LOOKS: OxaHandlers = {
  show_element({ studio }, { element }) {
    const { item, error } = matchOxaElement(libraryOf(studio), textOf(element))
    if (item) return pinElement(item)
    return failed(error ?? `I can't find "${textOf(element)}" in this room's elements.`)
  },

  hide_element(context, { element }) {
    const spoken = textOf(element)
    const onStage = onStageElements(context)
    // An empty stage is a failure here, although the action answers it with ok: a look needs an
    // element to pin.
    if (onStage.length === 0) return failed(STAGE_IS_EMPTY)
    if (meansEverything(spoken)) return pinOxaElements(onStage, { seen: onStage.map(stageElementLabel) })
    const { item, error } = matchOxaElement(onStage, spoken)
    return item ? pinElement(item) : failed(error ?? `"${spoken}" isn't on stage.`)
  },
}
