/*
 * Builds the element library that the console works with, by supplying how it loads and how it
 * reports failures. Loading fetches elements and folders together and tidies both lists. A failed
 * action is turned into a translated toast here when there are words for it, and is otherwise
 * handed to the library's common reporter.
 */
import { describeFailure } from '@/components/actions/useAction'
import { apiClient } from '@/lib/api/apiClient'
import { isForbiddenError } from '@/lib/api/ApiError'
import { getRecordName } from '@/lib/elements/recordFields'
import { text, translate } from '@/lib/language/translate'
import { logger } from '@/lib/logging/logger'
import { toast, type ToastId } from '@/lib/toasts/toast'
import { normalizeStageElementList } from '@/realtime/room/records/elements/stageElements'
import { createElementLibrary } from '../../library/ElementLibrary'
import type { LibraryLists } from '../../library/fetchRoomElementLibrary'
import { reportElementMutationError, type LibraryAction } from '../../library/libraryFailures'
import type { ElementFolder } from '../../records/common/elementRecord'

/** What is said when a failure has no words of its own. */
const FALLBACKS: Partial<Record<LibraryAction, string>> = {
  Create: text('Failed to save element'),
  Save: text('Failed to save element'),
  Delete: text('Failed to delete element'),
  Move: text('Failed to move element'),
  'Move several': text('Failed to move selected elements'),
  Duplicate: text('Failed to copy element'),
  'Favorite folder': text('Failed to update folder favorite'),
}

/**
 * Creating a draft and starring an element have fixed sentences, whatever the error says. Other
 * actions let the error speak and use their fallback when it can't. An action without a fallback
 * gives undefined, which sends the failure to the common reporter.
 */
function describe(error: unknown, action: LibraryAction): string | undefined {
  if (action === 'Create draft') return translate('Could not create that element. Try again.')
  if (action === 'Favorite')
    return isForbiddenError(error)
      ? translate("You don't have permission to favorite this element.")
      : translate("Couldn't save favorite. Try again.")
  const fallback = FALLBACKS[action]
  return fallback && describeFailure(translate, error, translate(fallback))
}

function reportFailure(error: unknown, action: LibraryAction): ToastId | undefined {
  // The message is settled before logging, so a failure passed on to the common reporter is not
  // logged here as well.
  const message = describe(error, action)
  if (!message) return reportElementMutationError(error, action)
  logger.error(`[ElementsTab] ${action} failed`, error)
  return toast.error(message)
}

async function load(): Promise<LibraryLists> {
  const { Element, ElementFolder: Folder } = apiClient.entities
  // Both requests run at once, and if either fails the whole load fails, so elements never arrive
  // without their folders.
  const [elements, folders] = await Promise.all([Element.list(), Folder.list<ElementFolder>()])
  // Only folders that share a name keep their room name. Of "Intro", "Demo" and "Demo", the first
  // loses it and the other two keep it. The changed folder is a copy, so the fetched record stays
  // as it was.
  const isTwin = (folder: ElementFolder) =>
    folders.some((other) => other !== folder && getRecordName(other) === getRecordName(folder))
  return {
    folders: folders.map((folder) => (isTwin(folder) ? folder : { ...folder, room_name: undefined })),
    elements: normalizeStageElementList(elements),
  }
}

/** The library of the whole account. Who may change what in it is left to the server. */
export const createConsoleLibrary = () => createElementLibrary({ load, access: 'editor', reportFailure })
