/*
 * Steps slides, plays and pauses media and spins the wheel, through the controls that the studio
 * holds for what is on stage. The looks check the spoken words and pin the element by id. The
 * actions then compare an approved id with both the active element and its control, so a swap
 * between look and action is noticed. A slide step also waits until the page has changed, whereas
 * playing, pausing and spinning are reported right after the call.
 */
import { cutText, textOf } from '@protocol/fields'
import { matchOxaName, type NameMatch, normalizeSpokenName } from '@protocol/oxa/spokenNames'
import type { PlayerControl } from '@/elements/stage/stageControls'
import { text } from '@/lib/language/text'
import {
  approvedTargets,
  idOfRecord,
  oxaActionFailed as failed,
  oxaActionFailedLine,
  oxaActionOk as ok,
  oxaActionOkLine as okLine,
  type OxaHandler,
  type OxaHandlers,
  waitForCondition,
} from '../outcomes'
import type { OxaElement, StudioCapabilities } from '../StudioCapabilities'
import {
  isSameElement,
  kindFromSpokenWords,
  kindOf,
  pinElement,
  pinOxaElements,
  stageElementLabel,
} from './matchElement'

const SLIDE_WAIT_MS = 1_500
const LONGEST_QUOTE = 120
/**
 * Words that don't tell one deck from another. Cutting them from "the slides on stage" leaves
 * nothing, so such words fit any deck. The pattern is in lower case and is applied to normalized
 * text; without its g flag only the first filler would go.
 */
const DECK_FILLERS = /\b(the|this|that|current|presentation|deck|slides?|powerpoint|on|stage)\b/g
const WHEEL_FILLERS = /\b(the|this|that|current|spin|spinning|prize|wheel|on|stage)\b/g

const GONE = text("That isn't on stage anymore, so I left it.")
const NO_SLIDES = text("There aren't any slides on stage.")
const NO_WHEEL = text("There's no spin wheel on stage. Put one up first.")

/** Whether the words mean something else than the deck or wheel that is on stage. */
function meansAnother(
  studio: StudioCapabilities,
  shown: OxaElement,
  spoken: string,
  fillers: RegExp,
): boolean {
  const wanted = normalizeSpokenName(spoken)
  const isCalledSo = (element: OxaElement) => normalizeSpokenName(stageElementLabel(element)) === wanted
  // No words at all, or the exact label, mean what is on stage.
  if (!wanted || isCalledSo(shown)) return false
  const others = studio.elements.filter((one) => kindOf(one) === kindOf(shown) && !isSameElement(one, shown))
  // This has to come before the fillers are cut. If another deck is called "Presentation", that
  // word names it, although it is a filler too.
  if (others.some(isCalledSo)) return true
  const namesNothing = wanted.replace(fillers, '').trim() === ''
  // Whatever is left besides fillers must at least match the shown element's name; otherwise
  // something else is meant.
  return !namesNothing && !matchOxaName([shown], spoken, stageElementLabel).item
}

const deckMismatchText = (studio: StudioCapabilities, deck: OxaElement, spoken: string): string | null =>
  meansAnother(studio, deck, spoken, DECK_FILLERS)
    ? `"${spoken}" isn't the deck on stage. "${stageElementLabel(deck)}" is.`
    : null

const stepOxaSlide =
  (step: 'next' | 'previous'): OxaHandler =>
  async ({ studio }, args) => {
    // The holder is kept, not just its present control, so that the wait further down sees a
    // control that has replaced this one.
    const holder = studio.controls.presentation
    const [control, deck] = [holder.current, studio.activeElements.presentation]
    if (!control || !deck) return failed(NO_SLIDES)
    const targets = approvedTargets(args)
    // Without approval the id comes from the active deck itself, so the check that follows only
    // asks whether the control belongs to that deck yet. With approval, both must carry the
    // approved id.
    const deckId = targets ? targets[0] : idOfRecord(deck)
    if (idOfRecord(deck) !== deckId || control.deckId !== deckId)
      return failed(targets ? GONE : text('The slides are still changing. Try again in a moment.'))
    const mismatch = !targets && deckMismatchText(studio, deck, textOf(args.element))
    if (mismatch) return failed(mismatch)

    // These are the values before the step; the old page is what the wait compares with.
    const { page, total } = control
    // Pages count from 1. At page 10 of 10 the handler answers without stepping; when `total` is
    // missing or zero, the end is unknown and the step is tried.
    if (step === 'next' && total && page >= total)
      return okLine(text("That's already the last slide ({page} of {total})."), { page, total })
    if (step === 'previous' && page <= 1) return ok(text("That's already the first slide."))
    control[step]()
    // The deck id is compared too, so another deck that appears during the wait doesn't pass for a
    // turned page.
    const hasTurned = () => holder.current?.deckId === deckId && holder.current.page !== page
    // Holds the control as it is after the wait, so the reply gives the page actually reached and
    // not a computed one. It is falsy if the wait ran out.
    const turned = (await waitForCondition(hasTurned, SLIDE_WAIT_MS)) && holder.current
    if (!turned) return failed(text("I couldn't confirm the slide changed. Check the stage."))
    if (turned.total)
      return okLine(text('Slide {page} of {total}.'), { page: turned.page, total: turned.total })
    return ok(step === 'next' ? text('Next slide.') : text('Previous slide.'))
  }

interface Player {
  kind: 'video' | 'audio'
  control: PlayerControl
  element: OxaElement
}

/**
 * A control is enough to count as a player. If no active element goes with it, a bare record with
 * just the type takes its place; that can be played by words but has no id to pin.
 */
const playersOf = ({ controls, activeElements }: StudioCapabilities): Player[] =>
  (['video', 'audio'] as const).flatMap((kind) => {
    const control = controls[kind].current
    return control ? [{ kind, control, element: activeElements[kind] ?? { type: kind } }] : []
  })

const playerWord = ({ kind }: Player) => (kind === 'video' ? 'video' : 'music')

function findOnStagePlayer(studio: StudioCapabilities, spoken: string): NameMatch<Player> {
  const players = playersOf(studio)
  const [only, other] = players
  if (!only) return { error: text('No video or music is on stage.') }
  // The kind is tried before the name, so "the music" picks the audio even if the video's name has
  // that word.
  const item =
    players.find(({ kind }) => kind === kindFromSpokenWords(spoken)) ??
    matchOxaName(players, spoken, ({ element }) => element.name).item
  // With a single player the words needn't match, so it also answers to no words at all. Only two
  // players without a match lead to a question.
  if (item || !other) return { item: item ?? only }
  return { error: text('A video and music are both on stage. Which one?') }
}

function resolveOxaPlayer(
  studio: StudioCapabilities,
  spoken: string,
  targets: string[] | null,
): NameMatch<Player> {
  if (!targets) return findOnStagePlayer(studio, spoken)
  const [id] = targets
  // Element and control must both carry the approved id. There is no fallback to the words, which
  // could reach a player that was put up later.
  const item = playersOf(studio).find(
    ({ control, element }) => idOfRecord(element) === id && control.elementId === id,
  )
  return item ? { item } : { error: GONE }
}

/** Makes the handler of an action on the video or the music; `act` answers with the sentence. */
const onPlayer =
  (act: (control: PlayerControl, media: string) => string): OxaHandler =>
  ({ studio }, args) => {
    const { item, error } = resolveOxaPlayer(studio, textOf(args.element), approvedTargets(args))
    if (!item) return failed(error ?? GONE)
    return ok(act(item.control, item.element.name ? `"${item.element.name}"` : `the ${playerWord(item)}`))
  }

/** Slides, video, music and the wheel, through the controls of what is on stage. */
export const PLAYBACK_ACTIONS: OxaHandlers = {
  next_slide: stepOxaSlide('next'),
  previous_slide: stepOxaSlide('previous'),

  play_media: onPlayer((control, media) => {
    if (control.isPlaying()) return `${media} is already playing.`
    control.play()
    return `Playing ${media}.`
  }),

  pause_media: onPlayer((control, media) => {
    if (!control.isPlaying()) return `${media} isn't playing.`
    control.pause()
    return `Paused ${media}.`
  }),

  spin_wheel({ studio }, args) {
    const [control, wheel] = [studio.controls.spinWheel.current, studio.activeElements.spin_wheel]
    if (!control) return failed(NO_WHEEL)
    const targets = approvedTargets(args)
    // Without targets this result is ignored, and the wheel's control may be used even if no
    // active wheel is known.
    const isApproved = wheel && idOfRecord(wheel) === targets?.[0] && control.elementId === targets[0]
    if (targets && !isApproved) return failed(GONE)
    if (!control.canSpin) return failed(text('The wheel needs at least two slices to spin.'))
    if (control.isSpinning) return ok(text("It's already spinning."))
    control.spin()
    return ok(text('Spinning the wheel!'))
  },
}

const lookForPlayer: OxaHandler = ({ studio }, args) => {
  const { item, error } = findOnStagePlayer(studio, textOf(args.element))
  if (!item) return failed(error ?? GONE)
  const { element, kind } = item
  if (element.name) return pinElement(element)
  // An unnamed player is shown as "video" or "music" in the pin.
  return pinOxaElements([element], { pin: { element: playerWord(item) }, kind })
}

const lookForDeck: OxaHandler = ({ studio }, args) => {
  const deck = studio.activeElements.presentation
  // The action needs the control and the deck, so a look doesn't pin a deck that lacks its
  // control.
  if (!studio.controls.presentation.current || !deck) return failed(NO_SLIDES)
  const mismatch = deckMismatchText(studio, deck, textOf(args.element))
  return mismatch ? failed(mismatch) : pinElement(deck)
}

export const PLAYBACK_LOOKS: OxaHandlers = {
  play_media: lookForPlayer,
  pause_media: lookForPlayer,
  next_slide: lookForDeck,
  previous_slide: lookForDeck,

  spin_wheel({ studio }, args) {
    const wheel = studio.activeElements.spin_wheel
    const spoken = textOf(args.element)
    if (!studio.controls.spinWheel.current || !wheel) return failed(NO_WHEEL)
    if (!meansAnother(studio, wheel, spoken, WHEEL_FILLERS)) return pinElement(wheel)
    // The wanted words are cut before they are quoted, so a long utterance can't swell the reply.
    return oxaActionFailedLine(text('"{wanted}" isn\'t the wheel on stage. "{wheel}" is.'), {
      wanted: cutText(spoken, LONGEST_QUOTE),
      wheel: stageElementLabel(wheel),
    })
  },
}
