import type { ComponentType } from 'react'
import type { ElementKind } from '@/lib/elements/elementKinds'
import { lazyExtra } from '@/lib/lazy/lazyPage'
import type { DesignedLayerProps, ElementRendererProps, StageView } from './ElementStage'

/**
 * Where a renderer draws, from back to front. Each gets a box of the stage's size that lets presses through.
 * "content" takes the stage (a video, a deck); "overlay" lies over tiles and content (a timer, a banner);
 * "panel" lies over the designed cards too and may draw into a dock or over the window (a checkout, a player).
 */
export type ElementPlace = 'content' | 'overlay' | 'panel'

export interface ElementRenderer {
  place: ElementPlace
  Renderer: ComponentType<ElementRendererProps>
  /** The views that draw it; all of them when missing. */
  views?: readonly StageView[]
  /** How long it stays, with `isLeaving`, after its element has gone. */
  exitMs?: number
}

/** The classic renderer of each kind, loaded when such an element is first on stage. */
export const ELEMENT_RENDERERS: Partial<Record<ElementKind, ElementRenderer>> = {
  product_showcase: {
    place: 'panel',
    Renderer: lazyExtra(() => import('../stage/showcase/ProductShowcaseStage')),
  },
  checkout: {
    place: 'panel',
    Renderer: lazyExtra(() => import('../stage/checkout/CheckoutStage')),
    views: ['host', 'attendee', 'preview'],
  },
  auction: { place: 'panel', Renderer: lazyExtra(() => import('../stage/auction/AuctionStage')) },
  contract: {
    place: 'panel',
    Renderer: lazyExtra(() => import('@/contracts/stage-element/in-room/ContractOnStage')),
  },
  lead_capture: {
    place: 'panel',
    Renderer: lazyExtra(() => import('../stage/lead-form/LeadCaptureStageForm')),
  },
  video: { place: 'content', Renderer: lazyExtra(() => import('../stage/video/VideoRenderer')) },
  presentation: { place: 'content', Renderer: lazyExtra(() => import('../stage/presentation/DeckRenderer')) },
  image: { place: 'content', Renderer: lazyExtra(() => import('../stage/file/FileRenderer')) },
  audio: { place: 'panel', Renderer: lazyExtra(() => import('../stage/audio/AudioRenderer')) },
  sound_effect: {
    place: 'overlay',
    Renderer: lazyExtra(() => import('../stage/audio/SoundEffectStageRenderer')),
  },
  web_overlay: {
    place: 'content',
    Renderer: lazyExtra(() => import('../stage/web-page/WebOverlayRenderer')),
  },
  crypto_ticker: {
    place: 'overlay',
    Renderer: lazyExtra(() => import('../stage/ticker/CryptoTickerOverlay')),
  },
  poll: { place: 'overlay', Renderer: lazyExtra(() => import('../stage/poll/PollRenderer')), exitMs: 280 },
  cta: { place: 'overlay', Renderer: lazyExtra(() => import('../stage/cta-frame/CtaRenderer')), exitMs: 300 },
  qr_code: {
    place: 'overlay',
    Renderer: lazyExtra(() => import('../stage/qr-code/QrCodeCard')),
    exitMs: 300,
  },
  talking_point: {
    place: 'overlay',
    Renderer: lazyExtra(() => import('../stage/talking-point/TalkingPointBanner')),
    exitMs: 300,
  },
  spin_wheel: { place: 'panel', Renderer: lazyExtra(() => import('../stage/spin-wheel/SpinWheelStage')) },
  leaderboard: { place: 'panel', Renderer: lazyExtra(() => import('../stage/leaderboard/LeaderboardStage')) },
  prompter: {
    place: 'panel',
    Renderer: lazyExtra(() => import('../stage/prompter/PrompterStage')),
    views: ['host', 'preview'],
  },
  timer: { place: 'overlay', Renderer: lazyExtra(() => import('../stage/timer/StageTimerOverlay')) },
}

export const rendererOf = (kind: string): ElementRenderer | undefined =>
  Object.hasOwn(ELEMENT_RENDERERS, kind) ? ELEMENT_RENDERERS[kind as ElementKind] : undefined

/** Draws the designed elements of all kinds. */
export const DESIGNED_LAYER: ComponentType<DesignedLayerProps> = lazyExtra(
  () => import('../live/DesignedLayer'),
)
