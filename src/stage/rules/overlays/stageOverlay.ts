import { STREAM_OVERLAYS_ELEMENT_TYPE } from '@protocol/elementViews'
import {
  type AnyRecord,
  firstField,
  idText,
  isRecord,
  listOf,
  numberOf,
  recordOf,
  textOf,
} from '@protocol/fields'
import type { StageElement } from '@protocol/room/records'

/** A broadcast graphic over the whole stage. */
export interface StageOverlay {
  id: string
  type: string
  name: string
  isVisible: boolean
  /** A corner, "top-center", "bottom-center", or "bottom" for a band across the stage. */
  position: string
  /** In percent. */
  opacity: number
  zIndex: number
  settings: AnyRecord
}

const ON_PURPLE = { bgColor: '#6a1fbf', textColor: '#ffffff' }

const DEFAULT_SETTINGS = new Map<string, AnyRecord>([
  ['lower-third', { title: '', subtitle: '', style: 'modern', ...ON_PURPLE }],
  ['logo', { url: '', opacity: 70, size: 80 }],
  ['ticker', { text: '', speed: 50, bgColor: '#001233', textColor: '#ffffff' }],
  ['countdown', { targetTime: '', showLabel: true, label: 'Starting in' }],
  ['social', { platform: 'twitter', hashtag: '', showAvatars: true }],
  ['alert', { sound: true, duration: 5, animation: 'slide' }],
  ['cta', { title: 'Limited Time Offer!', buttonText: 'Shop Now', url: '', ...ON_PURPLE, showTimer: false }],
  [
    'token-reward',
    {
      amount: 100,
      recipientName: '',
      animation: 'burst',
      showMessage: true,
      message: 'sent you digital rewards!',
    },
  ],
  ['celebration', { type: 'confetti', duration: 3, trigger: 'manual', intensity: 'medium' }],
])

/** The settings of a new overlay; none for an unknown kind. */
export const defaultOverlaySettings = (kind: string): AnyRecord => ({ ...DEFAULT_SETTINGS.get(kind) })

/** Makes any list of overlays valid. */
export const readOverlays = (overlays: unknown): StageOverlay[] =>
  listOf(overlays)
    .filter(isRecord)
    .map((overlay, index) => ({
      id: idText(firstField(overlay, 'id', '_id')) || `overlay-${index}`,
      type: textOf(overlay.type),
      name: textOf(overlay.name) || textOf(overlay.template_id),
      isVisible: firstField(overlay, 'isVisible', 'is_visible') === true,
      position: textOf(overlay.position),
      opacity: numberOf(overlay.opacity, 100),
      zIndex: numberOf(overlay.zIndex),
      settings: recordOf(overlay.settings),
    }))

/** The element that carries the overlays, among those on a stage. */
export const findOverlaysElement = (elements: readonly StageElement[]) =>
  elements.find(({ type }) => type === STREAM_OVERLAYS_ELEMENT_TYPE)

/** The overlays of a stage, hidden ones too. */
export const streamOverlaysIn = (elements: readonly StageElement[]) =>
  readOverlays(findOverlaysElement(elements)?.data.overlays)

/** The element in which a list of overlays goes to the room. */
export const buildStreamOverlaysStageElement = (overlays: readonly StageOverlay[]): StageElement => ({
  id: 'stream-overlays',
  type: STREAM_OVERLAYS_ELEMENT_TYPE,
  name: 'Stream overlays',
  data: { overlays },
})
