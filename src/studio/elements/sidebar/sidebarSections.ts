/*
 * Lists what the left sidebar can show, in the order it is shown. The sidebar filters the entries
 * by role and renders the Part of each one. The elements part is imported directly, while the
 * production panel is loaded lazily and appears only if hasProduction allows it.
 */
import { Clapperboard, Shapes, type LucideIcon } from 'lucide-react'
import { text } from '@/lib/language/text'
import { lazyExtra } from '@/lib/lazy/lazyPage'
import type { SlotEntry } from '../../places/Place'
import { hasProduction } from '../../production/panel/productionFeatures'
import { ElementsSection } from './ElementsSection'

/**
 * The label and the help stay untranslated here; the sidebar translates them when it renders.
 */
export interface SidebarSection extends SlotEntry {
  label: string
  help: string
  Icon: LucideIcon
}

/** The sections of the left sidebar; the first one starts unfolded. */
export const SIDEBAR_SECTIONS: readonly SidebarSection[] = [
  {
    id: 'elements',
    label: text('Elements'),
    help: text('Create and manage stage elements like CTAs, polls, timers, presentations, and more.'),
    Icon: Shapes,
    Part: ElementsSection,
  },
  {
    id: 'events',
    label: text('Production'),
    help: text('Run your show with scenes, overlays and sounds.'),
    Icon: Clapperboard,
    Part: lazyExtra(() => import('../../production/panel/ProductionPanel')),
    isShown: hasProduction,
  },
]
