/*
 * Chooses the words of the toast for a thermal move and translates them. A move that changed how
 * many pictures are received is told by ofBudget, which also words the camera's part; any other
 * move is told by ofCamera. Both return a title and a description, and thermalNotice translates
 * the pair in one place.
 */
import { text, translate } from '@/lib/language/translate'
import type { ShowToastOptions } from '@/lib/toasts/toast'
import { THERMAL_LEVEL } from '@/realtime/local-media/camera/thermalCaps'
import type { ThermalMove } from './thermalRules'

export interface MoveFacts extends ThermalMove {
  /** "native": the phone says that it is warm. "estimate": it only seems not to keep up. */
  source: 'native' | 'estimate'
  /**
   * Read by ofBudget alone, so that nobody without a camera is told that their camera was lowered.
   */
  hasCamera: boolean
  /** Fewer or more pictures of the others are received now. */
  changedBudget: boolean
}

type Words = [title: string, description: string]

function ofBudget({ action, level, source, hasCamera }: MoveFacts): Words {
  if (action === 'step-up') {
    // Steps up go one level at a time. A step from MINIMAL therefore ends above NORMAL, and must
    // not promise that everything is back.
    if (level !== THERMAL_LEVEL.NORMAL)
      return [
        text('Restoring some video'),
        text('Your device is cooling down. Some tiles stay reduced while it finishes.'),
      ]
    return [
      text('Restoring video'),
      hasCamera
        ? text('Your device caught up, so camera quality and video on reduced tiles are coming back.')
        : text('Your device caught up, so video on reduced tiles is coming back.'),
    ]
  }
  // The reason depends on the source as well: an estimate knows only that the device falls behind,
  // so its words must not claim that it is warm.
  const reasons = hasCamera
    ? {
        estimate: text(
          'Your device is not keeping up, so we lowered your camera and video on some tiles to protect your audio.',
        ),
        native: text(
          'Your device is warm, so we lowered your camera and video on some tiles while it cools down.',
        ),
      }
    : {
        estimate: text(
          'Your device is not keeping up, so we lowered video on some tiles to protect your audio.',
        ),
        native: text('Your device is warm, so we lowered video on some tiles while it cools down.'),
      }
  return [hasCamera ? text('Video quality reduced') : text('Some video was reduced'), reasons[source]]
}

/**
 * Speaks of the camera without asking whether there is one, and makes no mention of the tiles.
 */
function ofCamera({ action, level, source }: MoveFacts): Words {
  if (action === 'step-up')
    return [
      source === 'native' ? text('Device cooled') : text('Camera quality restored'),
      text('Camera quality restored.'),
    ]
  if (source === 'estimate')
    return [
      text('Camera quality reduced'),
      text('Your device is not keeping up, so we lowered video to protect your audio.'),
    ]
  // Only a native step down gets here, so these words may speak of heat.
  return [
    level === THERMAL_LEVEL.MINIMAL
      ? text('Device hot, camera minimized')
      : text('Device warm, camera quality reduced'),
    text('Keeping your audio clear while the device cools down.'),
  ]
}

/** What a person is told when their phone steps down or up. */
export function thermalNotice(move: MoveFacts): ShowToastOptions {
  const [title, description] = move.changedBudget ? ofBudget(move) : ofCamera(move)
  return { title: translate(title), description: translate(description) }
}
