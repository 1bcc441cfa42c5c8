import { IslandOverStage, StudioOxaStage } from '../assistant/OxaPlaces'
import { StreamHealthWhileLive } from '../broadcast/whileLive'
import { CaptionsBarWhileOn, CaptionsPanelWhenNeeded } from '../captions/CaptionPlaces'
import { LiveContractsWhenNeeded } from '../contracts/LiveContractsWhenNeeded'
import { ElementsSidebar } from '../elements/ElementPlaces'
import { hasOverlays } from '../production/panel/productionFeatures'
import { afterJoining } from './afterJoining'
import { forManagers, forPeople, forSenders } from './audiences'
import { loadAhead } from './loadAhead'
import type { SlotEntry } from './Place'
import { hasElements, hasFeaturedComment } from './wanted'

/** Most cards on stage are designed ones, so their code loads before the first one is shown. */
loadAhead(() => import('@/elements/live/DesignedLayer'))

/**
 * What lies over the tiles inside the stage box, from back to front, also for the recorder: docks, live elements,
 * featured comment. A part places itself absolutely and takes pointer events only where it draws.
 */
export const STAGE_OVERLAYS: readonly SlotEntry[] = [
  { id: 'watermark', Part: afterJoining(() => import('@/stage/overlays/BrandWatermark')) },
  { id: 'assistant', Part: StudioOxaStage },
  {
    id: 'stream-overlays',
    Part: afterJoining(() => import('@/stage/overlays/stream/LiveOverlayCards'), { unless: hasElements }),
    isShown: hasOverlays,
  },
  {
    id: 'elements',
    Part: afterJoining(() => import('../elements/ElementsOnStage'), { unless: hasElements }),
  },
  { id: 'contracts', Part: LiveContractsWhenNeeded, isShown: forPeople },
  { id: 'assistant-island', Part: IslandOverStage, isShown: forPeople },
  {
    id: 'featured-comment',
    Part: afterJoining(() => import('../panels/chat/FeaturedComment'), { unless: hasFeaturedComment }),
  },
  { id: 'captions', Part: CaptionsPanelWhenNeeded },
  { id: 'stream-health', Part: StreamHealthWhileLive, isShown: forManagers },
  { id: 'raised-hands', Part: afterJoining(() => import('../hands/RaisedHandsPanel')), isShown: forManagers },
]

/** What stands between the stage and the toolbar and takes room of its own: drawing tools, the caption bar. */
export const BELOW_STAGE: readonly SlotEntry[] = [
  {
    id: 'pen-tools',
    Part: afterJoining(() => import('../media/share/pointing/PenTools')),
    isShown: forSenders,
  },
  { id: 'captions', Part: CaptionsBarWhileOn },
]

/** The column left of the stage: the element library. */
export const LEFT_OF_STAGE: readonly SlotEntry[] = [
  { id: 'elements', Part: ElementsSidebar, isShown: forManagers },
]
