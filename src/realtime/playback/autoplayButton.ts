import { translate } from '@/lib/language/translate'
import { cn } from '@/lib/look/classNames'
import { LAYER_CLASSES } from '@/lib/look/layers'

const BUTTON_ID = 'agora-autoplay-btn'
const GESTURES = ['click', 'keydown']

/**
 * Asks for the one gesture that a browser wants before it plays sound. A press beside the button or a key does as well.
 * At most one such button is shown.
 */
export function showAutoplayButton(onClick: () => void) {
  if (document.getElementById(BUTTON_ID)) return
  const button = document.createElement('button')
  button.id = BUTTON_ID
  button.type = 'button'
  button.textContent = translate('Click to enable audio')
  button.setAttribute('aria-label', translate('Click to enable audio playback'))
  button.className = cn(
    'focus-ring pointer-events-auto fixed top-1/2 left-1/2 -translate-1/2 rounded-full px-6 py-3',
    'bg-primary text-base font-semibold text-primary-foreground shadow-float hover:bg-primary-hover',
    LAYER_CLASSES.tooltip,
  )
  const enable = () => {
    for (const name of GESTURES) window.removeEventListener(name, enable, true)
    // Without the button there is no sound left to play.
    if (!button.isConnected) return
    button.remove()
    onClick()
  }
  for (const name of GESTURES) window.addEventListener(name, enable, true)
  document.body.append(button)
}

/** Takes the button away from a page that has no sound to play any more. */
export const removeAutoplayButton = () => document.getElementById(BUTTON_ID)?.remove()
