import type { ComponentType } from 'react'
import { lazyPage } from '@/lib/lazy/lazyPage'
import type { LibraryElement } from '../records/common/elementRecord'

/** A dialog about one element. It is open while it is mounted, and reads the rest with `useElementWorkspace`. */
export type ElementDialog = ComponentType<{ element: LibraryElement; onClose: () => void }>

const AudioPreview = lazyPage(() => import('./previews/AudioPreviewModal'))

/** The kinds that are previewed in a dialog. All others are previewed on the host's own stage. */
export const PREVIEW_DIALOGS: Partial<Record<string, ElementDialog>> = {
  video: lazyPage(() => import('./previews/VideoPreviewModal')),
  audio: AudioPreview,
  sound_effect: AudioPreview,
  presentation: lazyPage(() => import('./previews/SlideDeckPreviewModal')),
}

/** The kinds that can be shared by a link. */
export const SHARE_DIALOGS: Partial<Record<string, ElementDialog>> = {
  presentation: lazyPage(() => import('../sharing/PresentationShareLinkModal')),
}
