import type { ComponentType } from 'react'
import type { ElementKind } from '@/lib/elements/elementKinds'
import { lazyPage } from '@/lib/lazy/lazyPage'
import type { ElementDesignerProps, ElementEditorProps } from './ElementEditorProps'

/** The classic editor of each kind, loaded when it is opened. A kind without a line is not offered. */
export const ELEMENT_EDITORS: Partial<Record<ElementKind, ComponentType<ElementEditorProps>>> = {
  checkout: lazyPage(() => import('../checkout/CheckoutElementModal')),
  product_showcase: lazyPage(() => import('../showcase/ProductShowcaseElementModal')),
  auction: lazyPage(() => import('../auction/AuctionElementModal')),
  contract: lazyPage(() => import('../contract/ContractElementModal')),
  lead_capture: lazyPage(() => import('../lead-form/LeadCaptureElementModal')),
  video: lazyPage(() => import('../video/VideoElementModal')),
  audio: lazyPage(() => import('../audio/AudioElementModal')),
  sound_effect: lazyPage(() => import('../audio/AudioElementModal')),
  presentation: lazyPage(() => import('../presentation/PresentationElementModal')),
  image: lazyPage(() => import('../file/ImageElementModal')),
  timer: lazyPage(() => import('../timer/TimerElementModal')),
  crypto_ticker: lazyPage(() => import('../ticker/CryptoTickerElementModal')),
  web_overlay: lazyPage(() => import('../web-page/WebOverlayElementModal')),
  qr_code: lazyPage(() => import('../qr-code/QrCodeElementModal')),
  talking_point: lazyPage(() => import('../talking-point/TalkingPointElementModal')),
  cta: lazyPage(() => import('../cta/CtaElementModal')),
  spin_wheel: lazyPage(() => import('../spin-wheel/SpinWheelElementModal')),
  leaderboard: lazyPage(() => import('../leaderboard/LeaderboardElementModal')),
  prompter: lazyPage(() => import('../prompter/PrompterElementModal')),
  poll: lazyPage(() => import('../poll/PollElementModal')),
}

/** The editor of designed elements. */
export const TEMPLATE_DESIGNER: ComponentType<ElementDesignerProps> = lazyPage(
  () => import('../designer/ElementTemplateDesigner'),
)
