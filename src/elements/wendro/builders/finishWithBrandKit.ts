/*
 * Looks up a styler by the draft's kind and replaces the draft's data with what the styler
 * returns. A draft without a kit, or of a kind that has no styler, comes back as the same object.
 * The stylers work on data that is already built, so this step belongs after the builders.
 */
import type { AnyRecord } from '@protocol/fields'
import type { ElementKind } from '@/lib/elements/elementKinds'
import {
  applyAuctionBrandKit,
  applyCheckoutBrandKit,
  applyLeadCaptureBrandKit,
  applyPollBrandKit,
  applyProductShowcaseBrandKit,
} from '../../records/common/brandKitStyling'
import { applyCtaBrandPatch, createCtaDefaults, ctaBrandKitPatch, readCta } from '../../records/cta/cta'
import { applyTalkingPointBrandKit, readTalkingPoint } from '../../records/talkingPoint'
import { applyTimerBrandKit, normalizeTimerPayload } from '../../records/timer/timer'
import type { WendroElementDraft } from '../wendroRequest'
import { TALKING_POINT_BACKGROUND } from './announceBuilders'

/** A color that the request asked for is worth more than the kit's. */
const STYLERS: Partial<Record<ElementKind, (data: AnyRecord, kit: object) => object>> = {
  cta(data, kit) {
    const cta = readCta(data)
    // A color counts as the request's own only when it differs from the default background.
    const hasOwnColor = cta.background.color !== createCtaDefaults().background.color
    return hasOwnColor ? cta : applyCtaBrandPatch(cta, ctaBrandKitPatch(kit))
  },
  talking_point: (data, kit) =>
    data.background === TALKING_POINT_BACKGROUND
      ? applyTalkingPointBrandKit(readTalkingPoint(data), kit)
      : data,
  // Only the theme is taken from the normalized timer; the other fields stay as the draft had
  // them.
  timer: (data, kit) => ({
    ...data,
    theme: applyTimerBrandKit(normalizeTimerPayload(data), kit).config.theme,
  }),
  poll: applyPollBrandKit,
  lead_capture: applyLeadCaptureBrandKit,
  product_showcase: applyProductShowcaseBrandKit,
  checkout: applyCheckoutBrandKit,
  auction: applyAuctionBrandKit,
}

/** Gives a draft the look that the editor of its kind would give it with this kit. */
export function finishWithBrandKit(draft: WendroElementDraft, kit?: object | null): WendroElementDraft {
  const styled = kit && STYLERS[draft.type]?.(draft.data, kit)
  // The spread copies one level, so nested objects can still be shared with the old draft.
  return styled ? { ...draft, data: { ...styled } } : draft
}
