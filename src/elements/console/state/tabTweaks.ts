/*
 * Reads the tab's display settings from local storage, replaces missing or unknown values with
 * defaults, and writes the whole record back whenever one changes.
 */
import { choiceOf } from '@protocol/fields'
import { createLiveRecord } from '@/lib/live/Live'
import { readStoredRecord, writeStorageItem } from '@/lib/platform/storage'
import type { ELEMENT_THEME_PALETTES } from '../../records/common/kindCatalog'

const STORAGE_KEY = 'halvo:elements-tab'

/** How the library is shown on this device. */
export interface ElementsTabTweaks {
  layout: 'canvas' | 'list'
  cardStyle: 'preview' | 'dense'
  accent: keyof typeof ELEMENT_THEME_PALETTES
  sidebar: boolean
  showRecent: boolean
  showTerminal: boolean
}

/** The view settings, which store themselves at every change. */
export function openTabTweaks() {
  // A choice that is not listed falls back to the last argument. Switches compare with one exact
  // value: with nothing stored, the sidebar and recent items are on and the terminal is off.
  const stored = readStoredRecord('localStorage', STORAGE_KEY)
  const tweaks = createLiveRecord<ElementsTabTweaks>({
    layout: choiceOf(stored.layout, ['list'], 'canvas'),
    cardStyle: choiceOf(stored.cardStyle, ['dense'], 'preview'),
    accent: choiceOf(stored.accent, ['sunset', 'ocean', 'lime'], 'purple'),
    sidebar: stored.sidebar !== false,
    showRecent: stored.showRecent !== false,
    showTerminal: stored.showTerminal === true,
  })
  // Subscribed after the defaults are in place, so later changes are what gets stored.
  tweaks.subscribe(() => writeStorageItem('localStorage', STORAGE_KEY, JSON.stringify(tweaks.get())))
  return tweaks
}
