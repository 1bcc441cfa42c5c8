import { createLiveRecord, type Live } from '@/lib/live/Live'
import { readStoredRecord, writeStorageItem } from '@/lib/platform/storage'
import { normalizeStudioSettings, type StudioSettings } from './studioSettings'

const STORAGE_KEY = 'halvo-studio-settings'

const settings = createLiveRecord(normalizeStudioSettings(readStoredRecord('localStorage', STORAGE_KEY)))

/** The settings of this device. Whoever applies one of them subscribes here. */
export const studioSettings: Live<StudioSettings> = settings

/** Changes some settings, and keeps them on this device. */
export function updateStudioSettings(changes: Partial<StudioSettings>): void {
  settings.patch(normalizeStudioSettings({ ...settings.get(), ...changes }))
  writeStorageItem('localStorage', STORAGE_KEY, JSON.stringify(settings.get()))
}
