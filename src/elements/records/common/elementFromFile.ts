import { firstFilled } from '@protocol/fields'
import type { AnyRecord } from '@protocol/fields'
import type { ElementKind } from '@/lib/elements/elementKinds'
import { deckFault, deckKindOfAsset } from '../media/presentation'
import { fileAddressOf } from './elementRecord'

/** How a sound effect plays unless its record says otherwise. */
export const SOUND_EFFECT_PLAYBACK_DEFAULTS = {
  autoplay: true,
  loop: false,
  start_at: 0,
  end_at: null,
  volume: 80,
  ducking: false,
  fade_in: 0,
  fade_out: 0,
} as const

/** What an asset says that it is, in lower case. */
export const assetKindText = ({ type, file_type, fileType, mime_type, mimeType }: AnyRecord): string =>
  firstFilled(type, file_type, fileType, mime_type, mimeType).toLowerCase()

function elementKindOf(asset: AnyRecord): ElementKind {
  const said = assetKindText(asset)
  const address = fileAddressOf(asset)
  if (said.includes('audio')) return 'audio'
  if (said.includes('video')) return 'video'
  if (/pdf|document/.test(said) || /\.(pdf|pptx?|docx?)(\?|$)/i.test(address)) return 'presentation'
  return said.includes('image') || /\.(png|jpe?g|gif|webp|svg)(\?|$)/i.test(address) ? 'image' : 'video'
}

/** Why a file of the media library cannot be shown on stage; empty when it can. */
export const assetFault = (asset: AnyRecord): string =>
  elementKindOf(asset) === 'presentation' ? deckFault(deckKindOfAsset(asset, fileAddressOf(asset))) : ''

/** Kind and data of the element that shows a file of the media library. */
export function elementFromAsset(asset: AnyRecord): { type: ElementKind; data: AnyRecord } {
  const type = elementKindOf(asset)
  const address = fileAddressOf(asset)
  // Everything else of the asset, such as its id and its owner, would travel to every guest.
  const { name, duration, mime_type } = asset
  const data = { name, duration, mime_type, url: address, file_url: address, fileUrl: address }
  if (type !== 'presentation') return { type, data }
  const fileType = deckKindOfAsset(asset, address)
  return {
    type,
    data: { ...data, name: name || 'Presentation', fileType, slides: [], notes: '', transition: 'fade' },
  }
}
