import { recordOf, textOf } from '@protocol/fields'
import { describeFailure } from '@/components/actions/useAction'
import { isForbiddenError } from '@/lib/api/ApiError'
import { text, translate } from '@/lib/language/translate'
import { logger } from '@/lib/logging/logger'
import { toast, type ToastId } from '@/lib/toasts/toast'

const NOT_ALLOWED = text("You don't have permission to do that")
const TRY_AGAIN = text('Something went wrong. Please try again.')
const NOT_REORDERED = text('Something went wrong while reordering. Please try again.')

type Words = readonly [title: string, description: string]

const NOT_YOURS: Words = [
  NOT_ALLOWED,
  text('This element belongs to another account. Only its owner or a same-account teammate can change it.'),
]

const failure = (title: string, description: string = TRY_AGAIN, forbidden = NOT_YOURS) => ({
  failed: [title, description] as Words,
  forbidden,
})

const FAILURES = {
  Create: failure(text("Couldn't create")),
  'Create folder': failure(text("Couldn't create folder")),
  Save: failure(text("Couldn't save")),
  'Save folder': failure(text("Couldn't save folder")),
  Rename: failure(text("Couldn't rename")),
  Duplicate: failure(text("Couldn't duplicate")),
  Delete: failure(text("Couldn't delete")),
  Move: failure(text("Couldn't move")),
  'Move several': failure(text("Couldn't move")),
  'Create draft': failure(text("Couldn't create")),
  'Favorite folder': failure(text("Couldn't favorite")),
  Favorite: failure(text("Couldn't favorite")),
  'Delete folder': failure(text("Couldn't delete folder"), TRY_AGAIN, [
    NOT_ALLOWED,
    text(
      'This folder or its elements belong to another account. Only the owner or a same-account teammate can delete it.',
    ),
  ]),
  'Element reorder': failure(text("Couldn't save the new order"), NOT_REORDERED, [
    text("Some elements weren't reordered"),
    text("You don't have permission to reorder one or more of those elements."),
  ]),
  'Folder reorder': failure(text("Couldn't save the new folder order"), NOT_REORDERED, [
    text("Some folders weren't reordered"),
    text("You don't have permission to reorder one or more of those folders."),
  ]),
}

/** The platform explains these itself: only sellers set prices, or no room of theirs has it. */
const EXPLAINED = ['FOR_SELLERS', 'OTHER_ROOMS']

/** What was being done to the library. */
export type LibraryAction = keyof typeof FAILURES

/** Tells somebody who may not change the library why. */
export function promptElementLibrarySignIn(isSignedIn: boolean): void {
  toast(
    isSignedIn
      ? {
          title: translate('Read only'),
          description: translate('Only the room’s owner and their team can change its elements.'),
        }
      : {
          title: translate('Sign in required'),
          description: translate('Sign in to create and change elements.'),
        },
  )
}

/** Tells of a change that failed. An abort is no failure, and an ended session has a notice of its own. */
export function reportElementMutationError(error: unknown, action: LibraryAction): ToastId | undefined {
  const { name, status, code } = recordOf(error)
  if (name === 'AbortError') return undefined
  if (status === 401) {
    promptElementLibrarySignIn(false)
    return undefined
  }
  logger.error(`[Element library] ${action} failed:`, error)
  const [title, general] = FAILURES[action][isForbiddenError(error) ? 'forbidden' : 'failed']
  // Retrying won't help after a deletion, a conflict or a full storage: show the platform's text.
  const isExplained = [404, 409, 413].includes(Number(status)) || EXPLAINED.includes(textOf(code))
  const description = isExplained ? describeFailure(translate, error, general) : general
  return toast.error(translate(title), { description: translate(description) })
}
