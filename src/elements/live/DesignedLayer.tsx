/*
 * Connects the stage's own actions to the reports of live cards, and draws the entries through
 * `LiveElementStage`. A card names its element only by id, so `cardActions` finds the entry again
 * in the current list and ignores a report whose entry has gone or is a preview. An address that
 * is typed but not sent takes another path: `keepLead` puts it into the shared `unfinishedLead`,
 * together with the function that can still submit it.
 */
import type { StageElement } from '@protocol/room/records'
import { translate } from '@/lib/language/translate'
import { TILE_SELECTOR } from '@/stage/chrome'
import {
  isForGuest,
  type DesignedLayerProps,
  type ElementStageActions,
  type StageView,
} from '../layer/ElementStage'
import { LIVE_ELEMENT_CONTENT_SCHEMAS } from '../records/designed/contentSchemas'
import { unfinishedLead } from '../stage/lead-form/unfinishedLead'
import type { LiveElementView } from './cards/LiveCardProps'
import { answerMemoryKey } from './layer/answerMemory'
import type { LiveElementActions } from './layer/liveRuntimes'
import { LiveElementStage } from './LiveElementStage'

const CARD_VIEWS: Record<StageView, LiveElementView> = {
  host: 'host',
  attendee: 'attendee',
  recorder: 'static',
  preview: 'static',
}

/** If the session ends while somebody is typing their address, a classic form with the same words takes it. */
function keepLead(
  element: StageElement,
  email: string,
  submit: NonNullable<ElementStageActions['submitLead']>,
) {
  const { headline, tagline, buttonText, successMessage } = LIVE_ELEMENT_CONTENT_SCHEMAS.lead_capture(
    element.data,
  )
  const fields = [{ name: 'email', type: 'email', label: translate('Email address'), required: true }]
  const formConfig = { headline, subheadline: tagline, buttonText, fields }
  // The copy keeps the element's id and other fields, but its `data` is replaced whole, so nothing
  // of the designed content remains in it.
  const form = { ...element, data: { formConfig, submitBehavior: { successMessage } } }
  const entries = { answers: new Map([['email', email]]), agreedTo: null }
  // An empty address clears the shared value. Cards report one after a successful sign-up or when
  // their hold runs out, and a form left here would ask again.
  unfinishedLead.set(email ? { element: form, entries, submit } : null)
}

/** Passes votes, clicks and sign-ups to the stage, except those on a private preview. */
function cardActions({ entries, stage: { actions, person } }: DesignedLayerProps): LiveElementActions {
  const { vote, clickCta, clickProduct, spin, submitLead, submitLeadLater } = actions
  const onLive =
    <Details extends unknown[], Result>(
      act: (element: (typeof entries)[number]['element'], ...details: Details) => Result,
    ) =>
    ({ id }: { id: string }, ...details: Details) => {
      const entry = entries.find(({ element }) => element.id === id)
      return entry && !entry.preview ? act(entry.element, ...details) : undefined
    }
  // Without this rejection a missing action would yield undefined, which a caller that awaits the
  // answer takes for success.
  const refuse = () => Promise.reject(new Error('This stage takes no answers.'))
  // Links, products, typing and spins stay undefined when the stage has no such action. For the
  // spin this matters: the layer derives `canSpin` from the presence of `onSpin`.
  return {
    onLinkClick: clickCta && onLive(clickCta),
    onProductClick: clickProduct && onLive(clickProduct),
    onVote: onLive((element, option: number) => vote?.(element, [option]) ?? refuse()),
    onLeadType:
      submitLeadLater &&
      onLive((element, email: string) => keepLead(element, email, submitLeadLater(person?.name))),
    onLeadSubmit: onLive((element, email: string) => submitLead?.(element, { email }) ?? refuse()),
    onSpin: spin && onLive(spin),
  }
}

/** The designed elements of a stage, for the Studio, the Viewer and the recorder alike. */
export default function DesignedLayer({ entries, stage }: DesignedLayerProps) {
  return (
    <LiveElementStage
      elements={entries}
      view={CARD_VIEWS[stage.view]}
      isForGuest={isForGuest(stage)}
      actions={cardActions({ entries, stage })}
      awaitServerSpin={stage.view === 'host'}
      frameSelector={stage.hasSmallTiles ? undefined : TILE_SELECTOR}
      frameScope="[data-element-layer]"
      memoryKey={answerMemoryKey(stage)}
    />
  )
}
