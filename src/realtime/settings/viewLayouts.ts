import { text } from '@/lib/language/text'

/** The layouts that a person can choose for their own view. */
export const OWN_VIEW_LAYOUTS = [
  { id: 'gallery', name: text('Gallery') },
  { id: 'speaker_top', name: text('Speaker Top') },
  { id: 'focus', name: text('Focus') },
  { id: 'speaker_side', name: text('Speaker Side') },
] as const

/** The layouts on offer while a screen is shared. */
export const SHARE_VIEW_LAYOUTS = [
  {
    id: 'screen_thumbnails',
    name: text('Side by Side'),
    description: text('Share with participants on the side'),
  },
  {
    id: 'screen_filmstrip',
    name: text('Bottom Filmstrip'),
    description: text('Large share with thumbnails below'),
  },
  { id: 'content_focus', name: text('Slides Only'), description: text('Shared content fills the screen') },
] as const
