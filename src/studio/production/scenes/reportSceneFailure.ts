/*
 * Logs a failed change of a scene and shows the host a toast that fits the error. An abort gets
 * the short title, a lack of permission its own explanation, and anything else the longer title
 * with the advice to try again.
 */
import { isForbiddenError } from '@/lib/api/ApiError'
import { text, translate } from '@/lib/language/translate'
import { logger } from '@/lib/logging/logger'
import { toast } from '@/lib/toasts/toast'

/**
 * The plain title is for aborted requests, the explained one for failures without a more exact
 * reason.
 */
const TITLES = {
  update: { plain: text('Failed to update scene'), explained: text("Couldn't update scene") },
  delete: { plain: text('Failed to delete scene'), explained: text("Couldn't delete scene") },
  clear: { plain: '', explained: text("Couldn't clear scene") },
}

/** Tells the host, in one notice, that a change of a scene was not stored and why. */
export function reportSceneFailure(action: keyof typeof TITLES, error: unknown): void {
  const { plain, explained } = TITLES[action]
  // The log gets the error itself, which the toasts leave out.
  logger.error(`Failed to ${action} scene:`, error)
  // Aborts end in this branch even without a plain title; such an action is then logged but gives
  // no notice.
  if (error instanceof Error && error.name === 'AbortError') {
    if (plain) toast.error(translate(plain))
  } else if (isForbiddenError(error)) {
    toast.error(translate("You don't have permission to do that"), {
      description: translate('This scene belongs to another account. Only its owner can change it.'),
    })
  } else {
    toast.error(translate(explained), { description: translate('Something went wrong. Please try again.') })
  }
}
