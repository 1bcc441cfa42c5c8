import { numberOrNull } from '@protocol/fields'
import { createLiveRecord, type Live } from '@/lib/live/Live'
import { useLive } from '@/lib/live/useLive'
import { readStoredRecord, writeStorageItem } from '@/lib/platform/storage'
import type { TouchUpOptions } from '@/realtime/media/effects'

const CAMERA_TOUCH_UP_STORAGE_KEY = 'halvo.cameraBeauty'
export const MIN_TOUCH_UP_LEVEL = 10
export const MAX_TOUCH_UP_LEVEL = 100
const DEFAULT_TOUCH_UP_LEVEL = 50

export interface CameraTouchUp {
  readonly on: boolean
  readonly level: number
  /** Why it was switched off for the person, as a sentence to translate. */
  readonly notice: string
}

function readStored(): CameraTouchUp {
  const stored = readStoredRecord('localStorage', CAMERA_TOUCH_UP_STORAGE_KEY)
  const level = numberOrNull(stored.level) ?? 0
  const isInRange = level >= MIN_TOUCH_UP_LEVEL && level <= MAX_TOUCH_UP_LEVEL
  return { on: stored.on === true, level: isInRange ? level : DEFAULT_TOUCH_UP_LEVEL, notice: '' }
}

const touchUp = createLiveRecord(readStored())

function change(members: Partial<CameraTouchUp>) {
  touchUp.patch(members)
  const { on, level } = touchUp.get()
  writeStorageItem('localStorage', CAMERA_TOUCH_UP_STORAGE_KEY, JSON.stringify({ on, level }))
}

/** Whether, and how strongly, this device smooths and brightens the camera's picture. */
export const cameraTouchUp: Live<CameraTouchUp> = touchUp

export const useCameraTouchUp = (): CameraTouchUp => useLive(touchUp)

export const updateCameraTouchUp = (changes: { on?: boolean; level?: number }): void =>
  change({ ...changes, notice: '' })

/** Switches touch-up off for the person and says why. */
export function disableCameraTouchUp(notice: string): void {
  if (touchUp.get().on) change({ on: false, notice })
}

/** The level to apply; 0 is off. */
export const touchUpStrength = ({ on, level }: Pick<CameraTouchUp, 'on' | 'level'>): number =>
  on ? level : 0

export function touchUpEffectOptions(level: number): TouchUpOptions {
  const share = level / 100
  return {
    lighteningContrastLevel: 1,
    lighteningLevel: 0.4 * share,
    smoothnessLevel: 0.8 * share,
    rednessLevel: 0.15 * share,
    sharpnessLevel: 0.3,
  }
}
