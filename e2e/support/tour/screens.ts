import { CONSOLE_DIALOGS } from './consoleDialogs'
import { CONSOLE_SCREENS, EMPTY_CONSOLE_SCREENS } from './consoleScreens'
import { PAGE_SCREENS } from './pages'
import { STUDIO_SCREENS } from './studioScreens'
import type { TourScreen } from './TourScreen'

/** Every screen of the product. */
export const SCREENS: readonly TourScreen[] = [
  ...Object.values(PAGE_SCREENS).flat(),
  ...CONSOLE_SCREENS,
  ...EMPTY_CONSOLE_SCREENS,
  ...CONSOLE_DIALOGS,
  ...STUDIO_SCREENS,
]
