import { createLiveRecord } from '@/lib/live/Live'
import { readStoredRecord, writeStorageItem } from '@/lib/platform/storage'
import { normalizeAudioFidelity } from '@/lib/settings/features'
import type { ShareSoundSettings } from '@/realtime/local-media/screen/ShareOptionsMenu'

const STORAGE_KEY = 'halvo-share-sound'

const stored = readStoredRecord('localStorage', STORAGE_KEY)

/** How shares from this device treat its sound. None is shared until somebody asks for it. */
export const shareSoundSettings = createLiveRecord<ShareSoundSettings>({
  shareSystemAudio: stored.shareSystemAudio === true,
  shareAudioQuality: normalizeAudioFidelity(stored.shareAudioQuality),
})

shareSoundSettings.subscribe(() =>
  writeStorageItem('localStorage', STORAGE_KEY, JSON.stringify(shareSoundSettings.get())),
)
